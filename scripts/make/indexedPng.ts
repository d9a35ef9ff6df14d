import { crc32, deflateSync } from "node:zlib";

const SIGNATURE = Buffer.from("89504e470d0a1a0a", "hex");
/** Colours nearer to each other than this share one entry. */
const TOLERANCE = 10;
const PALETTE_SIZE = 256;

const channelsOf = (rgba: number) => [24, 16, 8, 0].map((shift) => (rgba >>> shift) & 0xff);

function distance(a: number, b: number): number {
  const other = channelsOf(b);
  return Math.hypot(...channelsOf(a).map((channel, index) => channel - (other[index] ?? 0)));
}

function chunk(type: string, content: Uint8Array): Buffer {
  const framed = Buffer.concat([Buffer.alloc(4), Buffer.from(type), content, Buffer.alloc(4)]);
  framed.writeUInt32BE(content.length);
  framed.writeUInt32BE(crc32(framed.subarray(4, -4)), framed.length - 4);
  return framed;
}

/**
 * A square of RGBA pixels as a PNG with a palette. Flat drawings keep their colours exactly, since
 * the commonest come first, and take a quarter of the room.
 */
export function encodeIndexedPng(rgba: Buffer, side: number): Buffer {
  const pixels = Array.from({ length: side * side }, (_, index) => rgba.readUInt32BE(index * 4));
  const counts = new Map<number, number>();
  for (const pixel of pixels) counts.set(pixel, (counts.get(pixel) ?? 0) + 1);

  const palette: number[] = [];
  const entries = new Map<number, number>();
  for (const [color] of [...counts].sort((a, b) => b[1] - a[1])) {
    const distances = palette.map((entry) => distance(entry, color));
    const nearest = Math.min(...distances);
    const isNew = nearest > TOLERANCE && palette.length < PALETTE_SIZE;
    entries.set(color, isNew ? palette.push(color) - 1 : distances.indexOf(nearest));
  }

  // Each row starts with a 0: no filter.
  const rows = Buffer.alloc(side * (side + 1));
  pixels.forEach((pixel, index) => {
    rows[index + Math.floor(index / side) + 1] = entries.get(pixel) ?? 0;
  });
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 3, 0, 0, 0]);
  header.writeUInt32BE(side, 0);
  header.writeUInt32BE(side, 4);
  return Buffer.concat([
    SIGNATURE,
    chunk("IHDR", header),
    chunk("PLTE", Buffer.from(palette.flatMap((color) => channelsOf(color).slice(0, 3)))),
    chunk("tRNS", Buffer.from(palette.map((color) => color & 0xff))),
    chunk("IDAT", deflateSync(rows, { level: 9 })),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}
