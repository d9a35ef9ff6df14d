import decodeQR from "qr/decode.js";

export interface ReadRequest {
  picture: ImageBitmap;
  /** For a photo, which may take all the time it needs. A camera has the next picture soon enough. */
  isThorough: boolean;
}

const canvas = new OffscreenCanvas(1, 1);
const context = canvas.getContext("2d", { willReadFrequently: true });

function read({ picture, isThorough }: ReadRequest): string {
  const { width, height } = picture;
  Object.assign(canvas, { width, height });
  context?.drawImage(picture, 0, 0);
  picture.close();
  const pixels = context?.getImageData(0, 0, width, height);
  if (!pixels) return "";
  const patience = isThorough ? { effort: Infinity, timeLimit: Infinity } : {};
  try {
    return decodeQR(pixels, patience);
  } catch {
    // `decodeQR` throws for every picture in which it can read no code.
    return "";
  }
}

addEventListener("message", ({ data }: MessageEvent<ReadRequest>) => postMessage(read(data)));
