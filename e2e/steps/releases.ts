import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Phone, World } from "../harness";

/**
 * Changes a file of the site at one go. The app may look for a new release at any moment, and a browser takes even an
 * empty file for one.
 */
export async function replaceIn(file: string, from: RegExp, to: string): Promise<void> {
  await writeFile(`${file}.new`, (await readFile(file, "utf8")).replace(from, to));
  await rename(`${file}.new`, file);
}

/** The first half of a release: its page, which nobody fetches before the service worker is another too. */
export function releasePage({ siteFolder }: World, version: number): Promise<void> {
  const page = join(siteFolder, "index.html");
  return replaceIn(page, /(?<=name="description" content=")[^"]*/, `Release ${version}`);
}

/** The other half: from now on phones fetch it. */
export function releaseWorker({ siteFolder }: World, version: number): Promise<void> {
  const worker = join(siteFolder, "service-worker.js");
  return replaceIn(worker, /"version":"\w+"/, `"version":"${version}"`);
}

/** Has the site go on to another release. */
export async function release(world: World, version: number): Promise<void> {
  await releasePage(world, version);
  await releaseWorker(world, version);
}

/** The name of the release that the phone shows. */
export const releaseOf = (phone: Phone) =>
  phone.page.locator('meta[name="description"]').getAttribute("content");
