import type { Files, Picture, ScaledPicture } from "../types";
import { freshName } from "./links";

export async function keepPicture(files: Files, picture: ScaledPicture): Promise<Picture> {
  const { file, width, height } = picture;
  const path = `${files.folders.cache}/pictures/${freshName(".jpg")}`;
  await files.write(path, file);
  return { path, size: file.size, width, height };
}
