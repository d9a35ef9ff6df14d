import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import {
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  utimes,
  writeFile,
} from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";

/**
 * What the browser tests make once and then copy, in a folder for each state of the sources. Another hour is
 * another state: phones that were left days ago would behave otherwise.
 */
const FOLDER = ".artifacts/browser-tests";
const UNUSED_MS = 60 * 60_000;

/** All that a site and its phones are made of. */
const SOURCES = [
  ...["index.html", "package-lock.json", "tsconfig.json", "vite.config.ts"],
  ...["public", "src", "scripts", "server", "testing", "bench", "soak", "e2e"],
];

async function filesIn(path: string): Promise<string[]> {
  if (!(await stat(path)).isDirectory()) return [path];
  const entries = await readdir(path, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name));
}

async function digestOfState(): Promise<string> {
  const files = (await Promise.all(SOURCES.map(filesIn))).flat();
  const digest = createHash("sha256").update(
    new Date().toISOString().slice(0, "2026-03-16T22".length),
  );
  for (const [name, value] of Object.entries(process.env).sort()) {
    if (/^(VITE|YARVO)_/.test(name)) digest.update(`${name}=${value}\0`);
  }
  // Read at once: to wait for each of thousands of small files takes seconds.
  for (const file of files.filter((file) => !/\.test\.tsx?$/.test(file)).sort()) {
    digest.update(`${file}\0`).update(readFileSync(file));
  }
  return digest.digest("hex").slice(0, 16);
}

async function forgetUnused(): Promise<void> {
  for (const name of await readdir(FOLDER)) {
    const folder = join(FOLDER, name);
    const { mtimeMs } = await stat(folder);
    if (mtimeMs < Date.now() - UNUSED_MS) await rm(folder, { recursive: true, force: true });
  }
}

/** Chooses the folder for the present state, in which the tests of this run share what they make. */
export async function openKept(): Promise<void> {
  const folder = join(process.cwd(), FOLDER, await digestOfState());
  await mkdir(folder, { recursive: true });
  await utimes(folder, new Date(), new Date());
  await forgetUnused();
  process.env.TEST_KEPT = folder;
}

/** Where something is that the tests share; nothing outside of a test run, which has no such folder. */
export const keptPath = (name: string): string | undefined =>
  process.env.TEST_KEPT && join(process.env.TEST_KEPT, name);

/** What the folder is called from which `openFriends` goes on. */
export const FRIENDS = "friends";

/** And that of a browser which has stored the app and knows nobody yet. */
export const VISITED = "visited";

/** Makes a folder unless there is one. Where two begin at once, both make it, and the first to finish wins. */
export async function makeOnce(folder: string, make: (fresh: string) => Promise<void>) {
  if (existsSync(folder)) return;
  await mkdir(dirname(folder), { recursive: true });
  const fresh = await mkdtemp(`${folder}.`);
  try {
    await make(fresh);
    await rename(fresh, folder);
  } catch (error) {
    await rm(fresh, { recursive: true, force: true });
    if (!existsSync(folder)) throw error;
  }
}

/** There while a run still makes what its tests share. If that has failed, the file says why. */
const UNDER_WAY = "under-way";

export async function makeBeforehand(make: () => Promise<void>): Promise<void> {
  const sign = keptPath(UNDER_WAY);
  if (!sign) throw new Error("Only a test run makes something beforehand");
  await writeFile(sign, "");
  try {
    await make();
    await rm(sign, { force: true });
  } catch (error) {
    await writeFile(sign, `What the browser tests share can't be made. ${error}`);
  }
}

export async function whenMade(): Promise<void> {
  for (const sign = keptPath(UNDER_WAY); sign && existsSync(sign); await delay(50)) {
    const failure = await readFile(sign, "utf8").catch(() => "");
    if (failure) throw new Error(failure);
  }
}
