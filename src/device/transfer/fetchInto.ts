import { eitherSignal } from "@/wire/signals";
import type { Sink } from "./fileFormat";
import { readerOf } from "./reader";
import { type DownloadJob, type Following, TransferError, type TransferFailure } from "./types";

const STALL_MS = 30_000;
const PROGRESS_EVERY_MS = 100;

const FAILURES: Record<number, TransferFailure> = { 401: "refused", 403: "refused", 404: "gone" };

export async function fetchInto(
  { url, headers: sent = {} }: Pick<DownloadJob, "url" | "headers">,
  write: Sink,
  { signal, onProgress }: Following,
): Promise<void> {
  const line = new AbortController();
  const ended = eitherSignal(signal, line.signal);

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
      fetch(url, { headers: sent, signal: ended, cache: "no-store", redirect: "error" }),
    );
    if (!ok || !body) throw new TransferError(FAILURES[status] ?? "broken");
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
