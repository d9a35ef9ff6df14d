import type { Sink } from "./fileFormat";
import { type Following, TransferError } from "./types";

const STALL_MS = 30_000;
const PROGRESS_EVERY_MS = 100;
const BUFFER_BYTES = 1024 * 1024;

type Body = ReadableStream<Uint8Array<ArrayBuffer>>;

/** Reads into one buffer where the engine allows it: fresh ones pile up faster than they are freed. */
function readerOf(body: Body): () => Promise<Uint8Array<ArrayBuffer> | undefined> {
  try {
    const reader = body.getReader({ mode: "byob" });
    let buffer = new ArrayBuffer(BUFFER_BYTES);
    return async () => {
      const { value, done } = await reader.read(new Uint8Array(buffer));
      if (done) return undefined;
      buffer = value.buffer;
      return value;
    };
  } catch {
    const reader = body.getReader();
    return async () => (await reader.read()).value;
  }
}

export async function fetchInto(
  url: string,
  write: Sink,
  { signal, onProgress }: Following,
): Promise<void> {
  const line = new AbortController();
  const ended = AbortSignal.any([signal, line.signal]);

  async function hear<Heard>(answer: Promise<Heard>): Promise<Heard> {
    const stall = setTimeout(() => line.abort(new TransferError("stalled")), STALL_MS);
    try {
      return await answer;
    } catch (cause) {
      ended.throwIfAborted();
      throw new TransferError("broken", { cause });
    } finally {
      clearTimeout(stall);
    }
  }

  try {
    const { ok, status, headers, body } = await hear(
      fetch(url, { signal: ended, cache: "no-store", redirect: "error" }),
    );
    if (!ok || !body) throw new TransferError(status === 404 ? "gone" : "broken");
    const size = Number(headers.get("Content-Length"));
    const read = readerOf(body);
    let at = 0;
    let reportedAt = 0;
    for (let piece = await hear(read()); piece; piece = await hear(read())) {
      write(piece, at);
      at += piece.length;
      if (size > 0 && Date.now() - reportedAt >= PROGRESS_EVERY_MS) {
        reportedAt = Date.now();
        onProgress(at / size);
      }
    }
    if (at < size) throw new TransferError("broken");
  } finally {
    line.abort();
  }
}
