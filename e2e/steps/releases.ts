import { readFile, rename, writeFile } from "node:fs/promises";

/**
 * Changes a file of the site at one go. The app may look for a new release at any moment, and a browser takes even an
 * empty file for one.
 */
export async function replaceIn(file: string, from: RegExp, to: string): Promise<void> {
  await writeFile(`${file}.new`, (await readFile(file, "utf8")).replace(from, to));
  await rename(`${file}.new`, file);
}
