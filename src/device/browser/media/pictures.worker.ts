import type { PixelSize, ResizeOptions } from "../../types";
import { drawAsJpeg } from "./drawing";
import { serveJob } from "./jobs";

export interface PictureRequest {
  file: Blob;
  options: ResizeOptions;
}

export type DrawnPicture = PixelSize & { bytes: ArrayBuffer };

serveJob(async ({ file, options }: PictureRequest): Promise<DrawnPicture> => {
  const bitmap = await createImageBitmap(file);
  const { file: drawn, ...size } = await drawAsJpeg(bitmap, bitmap, options);
  // Not the blob: in some browsers it ends with the worker that made it.
  return { ...size, bytes: await drawn.arrayBuffer() };
});
