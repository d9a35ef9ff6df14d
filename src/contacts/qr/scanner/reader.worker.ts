import decodeQR from "qr/decode.js";

export interface ReadRequest {
  picture: ImageBitmap;
  /** Takes all the time it needs. A camera has the next picture soon enough. */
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
    // It throws for every picture without a code that it can read.
    return "";
  }
}

addEventListener("message", ({ data }: MessageEvent<ReadRequest>) => postMessage(read(data)));
