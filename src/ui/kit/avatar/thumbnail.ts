/** The small picture that comes inside a friend's record, and is drawn as it is. */

const JPEG = /^data:image\/jpeg;base64,(\/9j\/[a-z\d+/]+)={0,2}$/i;

/** Far more than our apps make of one. */
const MOST_PIXELS = 500 * 500;

/** Tables, comments and what an app has noted: each says how long it is. */
const isSkipped = (marker: number) =>
  [0xc4, 0xdb, 0xdd, 0xfe].includes(marker) || (marker & 0xf0) === 0xe0;
const beginsFrame = (marker: number) => marker >= 0xc0 && marker <= 0xc2;

/** Nothing if the picture isn't laid out as usual: a browser might find another size in it. */
function pixelsIn(jpeg: string): number | undefined {
  const byte = (at: number) => jpeg.charCodeAt(at);
  const word = (at: number) => byte(at) * 256 + byte(at + 1);
  let at = 2;
  while (byte(at) === 0xff && isSkipped(byte(at + 1))) at += 2 + word(at + 2);
  const isFrame = byte(at) === 0xff && beginsFrame(byte(at + 1));
  return isFrame ? word(at + 5) * word(at + 7) : undefined;
}

/** A few letters can announce a picture that takes more than a phone's memory, however little of it follows. */
export function isThumbnail(text: string): boolean {
  const [, jpeg] = JPEG.exec(text) ?? [];
  if (!jpeg || jpeg.length % 4 === 1) return false;
  return (pixelsIn(atob(jpeg)) ?? Number.POSITIVE_INFINITY) <= MOST_PIXELS;
}
