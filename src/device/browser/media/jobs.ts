/** One worker for one job: all the memory that a decoder took is free again when it ends. */
import { ExpectedError, UnreachableError } from "@/wire/expected";
import { createSilenceTimer } from "@/wire/silence";
import { UnreadableMediaError } from "../../errors";
import type { VideoJob } from "../../types";

type Report<Answer> = { progress: number } | { answer: Answer } | { failure: string };

/** A decoder that hangs reports nothing, and would hold up every job behind it. */
const SILENCE_MS = 60_000;

/** The page's half. The worker lives until `use` is done, and with it the blobs that it made. */
export async function runJob<Answer, Result>(
  worker: Worker,
  request: object,
  use: (answer: Answer) => Result | Promise<Result>,
  { onProgress, signal }: VideoJob = {},
): Promise<Result> {
  const over = new AbortController();
  try {
    const answer = await new Promise<Answer>((resolve, reject) => {
      const giveUp = () => reject(new ExpectedError("The decoder hangs."));
      const silence = createSilenceTimer(SILENCE_MS, giveUp);
      over.signal.addEventListener("abort", silence.stop);
      signal?.throwIfAborted();
      signal?.addEventListener("abort", () => reject(signal.reason), { signal: over.signal });
      // A script that didn't arrive raises a bare event; one that threw says what.
      worker.onerror = (event) =>
        reject(
          event instanceof ErrorEvent
            ? new Error(event.message)
            : new UnreachableError("The decoder couldn't be loaded."),
        );
      worker.onmessage = ({ data }: MessageEvent<Report<Answer>>) => {
        if ("answer" in data) return resolve(data.answer);
        if ("failure" in data) return reject(new UnreadableMediaError(data.failure));
        silence.restart();
        onProgress?.(data.progress);
      };
      silence.restart();
      worker.postMessage(request);
    });
    return await use(answer);
  } finally {
    over.abort();
    worker.terminate();
  }
}

/** The worker's half. Decoders fail in many words, and to the app all of them mean the same. */
export function serveJob<Request, Answer>(
  work: (request: Request, onProgress: (share: number) => void) => Promise<Answer>,
): void {
  const report = (news: Report<Answer>) => postMessage(news);
  addEventListener("message", ({ data }: MessageEvent<Request>) => {
    work(data, (progress) => report({ progress })).then(
      (answer) => report({ answer }),
      (error: unknown) => report({ failure: String(error) }),
    );
  });
}
