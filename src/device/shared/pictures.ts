import type { Files, Picture, ScaledPicture } from "../types";

/**
 * What the largest cameras make. A few kilobytes can hold a picture far beyond that, and drawing it
 * would take all of a phone's memory.
 */
export const MOST_PIXELS = 130_000_000;

export async function keepPicture(files: Files, picture: ScaledPicture): Promise<Picture> {
  const { file, width, height } = picture;
  const path = `${files.folders.cache}/pictures/${crypto.randomUUID()}.jpg`;
  await files.write(path, file);
  return { path, size: file.size, width, height };
}
