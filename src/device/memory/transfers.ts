/*
 * Encrypts, decrypts and downloads without workers. Each job hands its output piece by piece to
 * `fill`, which gathers it in memory and stores it as one file when the work ends, whether it
 * succeeded or not.
 */
import { fetchInto } from "../transfer/fetchInto";
import { convertStretch, type Direction, type Sink } from "../transfer/fileFormat";
import type { CipherJob, Following, Transfers } from "../transfer/types";
import type { Files } from "../types";

/** The browser's format and the real network, without its workers. */
export function createMemoryTransfers(files: Files): Transfers {
  async function fill(path: string, work: (write: Sink) => Promise<void>): Promise<void> {
    const pieces: BlobPart[] = [];
    try {
      // Copied, because a producer that reuses its buffer would otherwise change pieces already
      // gathered.
      await work((bytes) => pieces.push(bytes.slice()));
    } finally {
      // As in a browser, a failure leaves half a file.
      await files.write(path, new Blob(pieces));
    }
  }

  async function reserve(bytes: number): Promise<void> {
    // A size that exactly fills the free space still passes.
    if (bytes > (await files.freeBytes())) {
      throw new DOMException("The disk is full.", "QuotaExceededError");
    }
  }

  const convert = (direction: Direction) => async (job: CipherJob, following: Following) => {
    // A single stretch from the start with no upper limit covers the whole file.
    const whole = { ...job, direction, first: 0, count: Number.POSITIVE_INFINITY };
    await fill(job.to, (write) => convertStretch(whole, write));
    // The conversion isn't given the signal, so an abort during it shows only here: the output is
    // written, but the job rejects and reports no progress.
    following.signal.throwIfAborted();
    following.onProgress(1);
  };

  return {
    getReady() {},
    encryptFile: convert("encrypt"),
    decryptFile: convert("decrypt"),
    downloadFile: (job, following) =>
      fill(job.to, (take) => {
        function write(...piece: Parameters<Sink>): void {
          // Node may have forgotten that the signal ends the request.
          following.signal.throwIfAborted();
          take(...piece);
        }
        return fetchInto(job, { write, reserve }, following);
      }),
    openInVemmo: async () => "not_installed",
  };
}
