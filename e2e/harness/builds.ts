import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Runs once before the browser tests: a folder in which the tests of this run share their builds. */
export async function setup(): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-builds-"));
  process.env.TEST_BUILDS = folder;
  return () => rm(folder, { recursive: true, force: true });
}
