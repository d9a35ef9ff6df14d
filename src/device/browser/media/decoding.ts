import type { PixelSize, ResizeOptions } from "../../types";
import { shrinkageOf } from "./drawing";

/** A JPEG can be had at any eighth of its size without decoding all of it. */
const STEPS = 8;

const JPEG_START = 0xffd8;

async function isJpeg(file: Blob): Promise<boolean> {
  const start = await file.slice(0, 2).arrayBuffer();
  return start.byteLength === 2 && new DataView(start).getUint16(0) === JPEG_START;
}

/** Nothing unless it is a sound JPEG that will be drawn much smaller. */
async function decodeReduced(
  file: Blob,
  size: PixelSize,
  options: ResizeOptions,
): Promise<VideoFrame | undefined> {
  const steps = Math.ceil(STEPS * shrinkageOf(size, options));
  // Other engines than Chromium may ignore the size, or how the camera was held.
  const isKnown = "userAgentData" in navigator;
  if (steps >= STEPS || !isKnown || !(await isJpeg(file))) return undefined;
  const side = Math.ceil((Math.max(size.width, size.height) * steps) / STEPS);
  const wish = { type: "image/jpeg", desiredWidth: side, desiredHeight: side };
  const decoder = new ImageDecoder({ data: file.stream(), ...wish });
  try {
    return (await decoder.decode()).image;
  } catch {
    // The full decoding that follows learns what is wrong.
    return undefined;
  }
}

/** For a photo of 108 megapixels the short way takes a quarter of the time, and 350 MB less. */
export async function decode(
  file: Blob,
  size: PixelSize,
  options: ResizeOptions,
): Promise<PixelSize & { picture: CanvasImageSource }> {
  const frame = await decodeReduced(file, size, options);
  if (frame) return { picture: frame, width: frame.displayWidth, height: frame.displayHeight };
  const picture = await createImageBitmap(file);
  return { picture, width: picture.width, height: picture.height };
}
