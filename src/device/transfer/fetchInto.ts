import { isForeignPage } from "@/wire/foreignPage";
import { eitherSignal } from "@/wire/signals";
import { createSilenceTimer } from "@/wire/silence";
import { DEAD_AFTER_SECONDS } from "@/wire/socket/line";
import type { Sink } from "./fileFormat";
import { readerOf } from "./reader";
import {
  type DownloadJob,
  type Following,
  isLineFailure,
  TransferError,
  type TransferFailure,
} from "./types";

/** The socket gives up its line after the same time, and here another try goes on from the last byte. */
const STALL_MS = DEAD_AFTER_SECONDS * 1000;
/**
 * For a download without another try, as from an older server. On a line that is back, bytes take a
 * while to flow.
 */
const LAST_STALL_MS = 30_000;
const PROGRESS_EVERY_MS = 100;
const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 8000;
/** Tries without a new byte. After the last one, what has arrived is lost, and a tunnel may be long. */
const MOST_TRIES = { atFirst: 5, onTheWay: 60 };

const FAILURES: Record<number, TransferFailure> = { 401: "refused", 403: "refused", 404: "gone" };

type Source = Pick<DownloadJob, "url" | "headers">;

export interface Target {
  write: Sink;
  /** Fails if the file has no room for so many bytes, as far as that can be known before they come. */
  reserve(bytes: number): Promise<void>;
}

interface Arrived {
  at: number;
  size: number;
  /** The server's name for this very content, if the server can also send just the rest of it. */
  tag: string;
}

/** The first byte may be late too: a phone wakes on a line that died, and before its Wi-Fi is back. */
const mayTryAgain = ({ at, tag }: Arrived) => at === 0 || tag !== "";

function tagOf(headers: Headers): string {
  return headers.get("Accept-Ranges") === "bytes" ? (headers.get("ETag") ?? "") : "";
}

/** Fetches what is missing, and moves `arrived` along. */
async function fetchRest(
  { url, headers: own = {} }: Source,
  arrived: Arrived,
  { write, reserve }: Target,
  { signal, onProgress }: Following,
): Promise<void> {
  const line = new AbortController();
  const ended = eitherSignal(signal, line.signal);

  function hear<Heard>(answer: Promise<Heard>): Promise<Heard> {
    return new Promise((resolve, reject) => {
      // Node forgets a request whose answer has begun, and then the abort alone ends nothing.
      const stall = createSilenceTimer(mayTryAgain(arrived) ? STALL_MS : LAST_STALL_MS, () => {
        line.abort(new TransferError("stalled"));
        reject(ended.reason);
      });
      const fail = (cause: unknown) =>
        reject(ended.aborted ? ended.reason : new TransferError("broken", { cause }));
      stall.restart();
      answer.then(resolve, fail).finally(stall.stop);
    });
  }

  try {
    const sent = arrived.at > 0 ? { ...own, Range: `bytes=${arrived.at}-` } : own;
    const { ok, status, headers, body } = await hear(
      fetch(url, { headers: sent, signal: ended, cache: "no-store", redirect: "error" }),
    );
    if (isForeignPage({ headers })) throw new TransferError("broken");
    if (!ok || !body) throw new TransferError(FAILURES[status] ?? "broken");
    const tag = tagOf(headers);
    if (arrived.at === 0) {
      const size = Number(headers.get("Content-Length"));
      if (size !== arrived.size) await reserve(size);
      Object.assign(arrived, { size, tag });
    } else if (status !== 206 || tag !== arrived.tag) {
      // Another file lies there now, and its end doesn't fit.
      arrived.tag = "";
      throw new TransferError("broken");
    }
    const read = readerOf(body);
    let reportedAt = Number.NEGATIVE_INFINITY;
    for (let piece = await hear(read()); piece; piece = await hear(read())) {
      write(piece, arrived.at);
      arrived.at += piece.length;
      if (arrived.size > 0 && performance.now() - reportedAt >= PROGRESS_EVERY_MS) {
        reportedAt = performance.now();
        onProgress(arrived.at / arrived.size);
      }
    }
    if (arrived.at < arrived.size) throw new TransferError("broken");
  } finally {
    line.abort();
  }
}

function pause(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(end, ms);
    function end(): void {
      clearTimeout(timer);
      signal.removeEventListener("abort", end);
      resolve();
    }
    signal.addEventListener("abort", end);
  });
}

/** Goes on where a line broke, as long as more arrives now and then. */
export async function fetchInto(
  source: Source,
  target: Target,
  following: Following,
): Promise<void> {
  const { signal } = following;
  const arrived: Arrived = { at: 0, size: 0, tag: "" };
  let idleTries = 0;
  while (true) {
    const before = arrived.at;
    try {
      return await fetchRest(source, arrived, target, following);
    } catch (error) {
      signal.throwIfAborted();
      idleTries = arrived.at > before ? 1 : idleTries + 1;
      const triesLeft = MOST_TRIES[arrived.at > 0 ? "onTheWay" : "atFirst"] - idleTries;
      if (!isLineFailure(error) || !mayTryAgain(arrived) || triesLeft <= 0) throw error;
      await pause(Math.min(FIRST_PAUSE_MS * 2 ** (idleTries - 1), LONGEST_PAUSE_MS), signal);
      signal.throwIfAborted();
    }
  }
}
