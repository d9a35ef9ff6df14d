/** The small picture that comes inside a friend's record, and is drawn as it is. */
import { pixelsInJpeg } from "@/core/media/jpeg";
import { fromBase64 } from "@/wire/bytes";

const JPEG = /^data:image\/jpeg;base64,(\/9j\/[a-z\d+/]+)={0,2}$/i;

/** Far more than our apps make of one. */
const MOST_PIXELS = 500 * 500;

/** A few letters can announce a picture that takes more than a phone's memory, however little of it follows. */
export function isThumbnail(text: string): boolean {
  const [, jpeg] = JPEG.exec(text) ?? [];
  if (!jpeg || jpeg.length % 4 === 1) return false;
  return pixelsInJpeg(fromBase64(jpeg)) <= MOST_PIXELS;
}
