/** Which uploads go now. The others wait in the order of asking. */
import { MEGABYTE } from "@/core/helpers/files";

/** A browser opens six connections to a host, and the rest of the app needs some of them. */
const AT_ONCE = 3;
/** One place is kept for small files, or a voice note would wait for three videos. */
const LARGE_AT_ONCE = 2;
const LARGE_FROM_BYTES = MEGABYTE;

interface Upload {
  isLarge: boolean;
}

const going = new Set<Upload>();
/** The waiting uploads, each with the function that lets it begin. */
const waiting = new Map<Upload, () => void>();

function hasPlace({ isLarge }: Upload): boolean {
  const large = [...going].filter((upload) => upload.isLarge).length;
  return going.size < AT_ONCE && !(isLarge && large >= LARGE_AT_ONCE);
}

function admit(): void {
  for (const [upload, begin] of waiting) {
    if (!hasPlace(upload)) continue;
    waiting.delete(upload);
    going.add(upload);
    begin();
  }
}

/** `signal` also ends the waiting. */
export async function inTurn<Result>(
  size: number,
  signal: AbortSignal,
  work: () => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted();
  const upload = { isLarge: size >= LARGE_FROM_BYTES };
  await new Promise<void>((begin, end) => {
    function leave(): void {
      waiting.delete(upload);
      end(signal.reason);
    }
    signal.addEventListener("abort", leave, { once: true });
    waiting.set(upload, begin);
    admit();
  });
  try {
    return await work();
  } finally {
    going.delete(upload);
    admit();
  }
}
