import { createHash } from "node:crypto";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, relative, sep } from "node:path";
import { transformWithOxc } from "vite";

const WORKER_SOURCES = [
  "wire/fetchFile.ts",
  "app/offline/serviceWorker.ts",
  "app/offline/shares.ts",
  "app/offline/pushes.ts",
].map((name) => `src/${name}`);
const WORKER_FILE = "service-worker.js";

function filesIn(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, "/"))
    .sort();
}

/** Firefox before 147 takes no modules for service workers, and reads this one as an ordinary script. */
const OF_MODULES = /^import .*;$|^export\s*\{\s*\};?$|^export (?=async function)/gm;

const digestOf = (content: string | Buffer) =>
  createHash("sha256").update(content).digest("base64").slice(0, 16);

/**
 * Writes the service worker, with the digest of each of this release's files, which of them it stores
 * at once, and what the others need. Resolves with the names of all files, without those of earlier releases.
 */
export async function writeServiceWorker(
  dir: string,
  { kept, needs }: { kept: ReadonlySet<string>; needs: Record<string, string[]> },
  earlier: ReadonlySet<string>,
): Promise<string[]> {
  const files = filesIn(dir).filter((file) => !earlier.has(file));
  const digests = Object.fromEntries(
    files.map((file) => [`/${file}`, digestOf(readFileSync(join(dir, file)))]),
  );
  const release = {
    version: createHash("sha256").update(JSON.stringify(digests)).digest("hex").slice(0, 16),
    digests,
    kept: [...kept].map((file) => `/${file}`),
    needs,
  };
  const parts = await Promise.all(
    WORKER_SOURCES.map((source) => transformWithOxc(readFileSync(source, "utf8"), source)),
  );
  const code = parts.map((part) => part.code.replace(OF_MODULES, ""));
  const worker = [`const RELEASE = ${JSON.stringify(release)};`, ...code];
  writeFileSync(join(dir, WORKER_FILE), worker.join("\n"));
  return [...files, WORKER_FILE];
}
