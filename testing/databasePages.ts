import { createDecipheriv } from "node:crypto";
import type { MemoryDevice } from "@/device/memory";

const PAGE_BYTES = 4096;
/** Each page ends in its nonce and its tag. */
const TRAILER_BYTES = 32;
const LOG_HEADER_BYTES = 32;
const FRAME_HEADER_BYTES = 24;

function chacha20(key: Buffer, nonce: Buffer, counter: number, data: Buffer): Buffer {
  const iv = Buffer.concat([Buffer.alloc(4), nonce]);
  iv.writeUInt32LE(counter >>> 0);
  return createDecipheriv("chacha20", key, iv).update(data);
}

/** The engine's page cipher, undone by hand: no statement reaches a free page or an old frame. */
function decipher(key: Buffer, page: Buffer, pageNumber: number): Buffer {
  const end = PAGE_BYTES - TRAILER_BYTES;
  const nonce = page.subarray(end, end + 12);
  const counter = page.readUInt32LE(end + 12) ^ pageNumber;
  const pageKey = chacha20(key, nonce, counter, Buffer.alloc(64)).subarray(32);
  return chacha20(pageKey, nonce, counter + 1, page.subarray(0, end));
}

function* pagesOf(name: string, file: Buffer): Generator<[page: Buffer, pageNumber: number]> {
  const isLog = name.endsWith("-wal");
  const header = isLog ? FRAME_HEADER_BYTES : 0;
  const step = header + PAGE_BYTES;
  for (let at = isLog ? LOG_HEADER_BYTES : 0; at + step <= file.length; at += step) {
    yield [file.subarray(at + header, at + step), isLog ? file.readUInt32BE(at) : at / step + 1];
  }
}

/** The database files, logs and copies in which somebody with the phone and its key finds `text`. */
export function filesHolding(device: MemoryDevice, hexKey: string, text: string): string[] {
  const key = Buffer.from(hexKey, "hex");
  const holds = ([name, bytes]: [string, Uint8Array]) =>
    [...pagesOf(name, Buffer.from(bytes))].some((page) => decipher(key, ...page).includes(text));
  return [...device.databaseBytes()].filter(holds).map(([name]) => name);
}
