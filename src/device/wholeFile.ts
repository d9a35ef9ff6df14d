import type { Files } from "./types";

/** Half a file never lies where a whole one is looked for: `write` fills a part beside it first. */
export async function writeWhole(
  files: Files,
  to: string,
  write: (part: string) => Promise<void>,
): Promise<void> {
  const part = `${to}.part`;
  try {
    await write(part);
    await files.move(part, to);
  } catch (error) {
    await files.remove(part);
    throw error;
  }
}
