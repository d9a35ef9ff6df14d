import { device } from "@/device";
import { UnreadableMediaError } from "@/device/errors";
import { MOST_PIXELS } from "@/device/shared/pictures";
import { logFailure } from "../debugLog";
import { beginsAsJpeg, pixelsInJpeg } from "./jpeg";

interface Bounds {
  /** Our apps make none with more pixels than a square of this side. */
  side: number;
  /** Beyond so many it isn't even scaled, which takes the memory for all of them once. */
  most: number;
}

export const PHOTO: Bounds = { side: 4096, most: MOST_PIXELS };
/** Of a person or a group. A list draws many, and asks again for each that was refused. */
export const PORTRAIT: Bounds = { side: 1500, most: 4096 ** 2 };

/** Beyond it a JPEG only grows. */
const QUALITY = 95;

/** A size that comes later is none of our apps' making. */
const HEAD_BYTES = 2 ** 20;

async function measure(picture: Blob): Promise<number> {
  try {
    const { width, height } = await device.pictures.measure(picture);
    return width * height;
  } catch (error) {
    logFailure("Measuring a received picture", error);
    return 0;
  }
}

/**
 * A picture from somebody else, as an `img` may get it. In a kilobyte can be one that takes half of a phone's memory, and a
 * chat or a list draws several at once. So a large one is scaled, or refused where that fails. Only a JPEG stays as it is:
 * the other formats can move, and one that does keeps a processor busy for as long as it is seen. A file that is no picture
 * does no harm there.
 */
export async function makeDrawable(picture: Blob, { side, most }: Bounds): Promise<Blob> {
  const head = new Uint8Array(await picture.slice(0, HEAD_BYTES).arrayBuffer());
  const isJpeg = beginsAsJpeg(head);
  const pixels = isJpeg ? pixelsInJpeg(head) : await measure(picture);
  if (pixels === 0 || (isJpeg && pixels <= side ** 2)) return picture;
  if (pixels > most) throw new UnreadableMediaError("The picture is too large.");
  const box = { width: side, height: side, fit: "legible" } as const;
  return (await device.pictures.scale(picture, { ...box, quality: QUALITY })).file;
}
