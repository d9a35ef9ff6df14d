import { createHash } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, utimesSync } from "node:fs";
import { join } from "node:path";

const FOLDER = ".artifacts/modules";
const UNUSED_MS = 24 * 60 * 60_000;

const SOURCES = ["src", "server", "testing", "e2e", "scripts", "soak", "bench"];
const SETTINGS = ["package-lock.json", "tsconfig.json"];

/**
 * Where a run finds the modules that earlier ones have compiled, which takes longer than a short test. Vitest knows
 * each by its content alone, though it also names the files that the module imports. So whenever a file comes, goes
 * or moves, all are compiled anew.
 */
export function openModuleCache(): string {
  const digest = createHash("sha256");
  for (const folder of SOURCES) {
    for (const name of readdirSync(folder, { recursive: true }).map(String).sort()) {
      digest.update(`${folder}/${name}\0`);
    }
  }
  for (const file of SETTINGS) digest.update(readFileSync(file));
  const path = join(FOLDER, digest.digest("hex").slice(0, 16));
  mkdirSync(path, { recursive: true });
  utimesSync(path, new Date(), new Date());
  for (const name of readdirSync(FOLDER)) {
    const folder = join(FOLDER, name);
    // Another run may just have removed the folder.
    const { mtimeMs = 0 } = statSync(folder, { throwIfNoEntry: false }) ?? {};
    if (mtimeMs < Date.now() - UNUSED_MS) rmSync(folder, { recursive: true, force: true });
  }
  return path;
}
