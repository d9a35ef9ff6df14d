import type { PixelSize, ResizeOptions } from "../../types";
import { decode } from "./decoding";
import { drawAsJpeg } from "./drawing";
import { serveJob } from "./jobs";

export interface PictureRequest {
  file: Blob;
  size: PixelSize;
  options: ResizeOptions;
}

export type DrawnPicture = PixelSize & { bytes: ArrayBuffer };

serveJob(async ({ file, size, options }: PictureRequest): Promise<DrawnPicture> => {
  const { picture, ...decodedSize } = await decode(file, size, options);
  const { file: drawn, ...drawnSize } = await drawAsJpeg(picture, decodedSize, options);
  // Sends the bytes and not the blob, which in some browsers ends with the worker that made it.
  return { ...drawnSize, bytes: await drawn.arrayBuffer() };
});
