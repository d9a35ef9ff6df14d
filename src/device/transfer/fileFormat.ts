/**
 * An encrypted file is a row of AES-256-GCM chunks and nothing else. Its key is its own; each nonce
 * holds the chunk's number and whether it is the last.
 */
import { importFileKey } from "./fileKey";
import { readerOf } from "./reader";
import { type CipherJob, TransferError } from "./types";

const CHUNK_BYTES = 256 * 1024;
const TAG_BYTES = 16;
const NONCE_BYTES = 12;

export type Direction = "encrypt" | "decrypt";

/** The chunks from `first` on, `count` at most. */
export interface Stretch extends CipherJob {
  direction: Direction;
  first: number;
  count: number;
}

/** Must be done with `bytes` when it returns. */
export type Sink = (bytes: Uint8Array<ArrayBuffer>, at: number) => void;

function sizesOf(direction: Direction, plain = CHUNK_BYTES): { read: number; written: number } {
  const sealed = plain + TAG_BYTES;
  return direction === "encrypt"
    ? { read: plain, written: sealed }
    : { read: sealed, written: plain };
}

/** An empty file has a chunk too, or cutting a file to nothing would go unnoticed. */
export function chunksIn(size: number, direction: Direction, chunkBytes?: number): number {
  return Math.max(1, Math.ceil(size / sizesOf(direction, chunkBytes).read));
}

export function encryptedSize(size: number): number {
  return size + chunksIn(size, "encrypt") * TAG_BYTES;
}

function cipherOf(chunk: number, isLast: boolean): AesGcmParams {
  const iv = new Uint8Array(NONCE_BYTES);
  new DataView(iv.buffer).setUint32(0, chunk);
  iv[NONCE_BYTES - 1] = Number(isLast);
  return { name: "AES-GCM", iv };
}

/** Reads one stream into one buffer, which is several times as fast as slice after slice. */
async function* chunksOf(content: Blob, size: number): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  const read = readerOf(content.stream());
  const chunk = new Uint8Array(size);
  let filled = 0;
  for (let piece = await read(); piece; piece = await read()) {
    for (let at = 0; at < piece.length; ) {
      if (filled === size) {
        yield chunk;
        filled = 0;
      }
      const part = piece.subarray(at, at + size - filled);
      chunk.set(part, filled);
      filled += part.length;
      at += part.length;
    }
  }
  yield chunk.subarray(0, filled);
}

export async function convertStretch(stretch: Stretch, write: Sink): Promise<void> {
  const { content, direction, first, count, head, chunkBytes } = stretch;
  const start = head?.length ?? 0;
  if (head && first === 0) write(head, 0);
  const { read, written } = sizesOf(direction, chunkBytes);
  const chunks = chunksIn(content.size, direction, chunkBytes);
  const key = await importFileKey(stretch.key, stretch.salt, direction);
  const part = content.slice(first * read, Math.min(content.size, (first + count) * read));
  let chunk = first;
  for await (const given of chunksOf(part, read)) {
    const cipher = cipherOf(chunk, chunk === chunks - 1);
    const converted = await crypto.subtle[direction](cipher, key, given).catch((cause) => {
      throw direction === "decrypt" ? new TransferError("unreadable", { cause }) : cause;
    });
    write(new Uint8Array(converted), start + chunk * written);
    chunk += 1;
  }
}
