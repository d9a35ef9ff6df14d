/** What a JPEG says of its size. The browser isn't asked, as it believes a note that gives another one. */

export const beginsAsJpeg = (bytes: Uint8Array) =>
  bytes[0] === 0xff && bytes[1] === 0xd8 && bytes[2] === 0xff;

/** Tables, comments and what an app has noted: each says how long it is. */
const isSkipped = (marker: number) =>
  [0xc4, 0xdb, 0xdd, 0xfe].includes(marker) || (marker & 0xf0) === 0xe0;
const beginsFrame = (marker: number) => marker >= 0xc0 && marker <= 0xc2;

/** Endless if the picture is cut short, or not laid out as usual: a browser might find another size in it. */
export function pixelsInJpeg(jpeg: Uint8Array): number {
  const byte = (at: number) => jpeg[at] ?? 0;
  const word = (at: number) => byte(at) * 256 + byte(at + 1);
  let at = 2;
  while (byte(at) === 0xff && isSkipped(byte(at + 1))) at += 2 + word(at + 2);
  const isFrame = byte(at) === 0xff && beginsFrame(byte(at + 1));
  return (isFrame && word(at + 5) * word(at + 7)) || Number.POSITIVE_INFINITY;
}
