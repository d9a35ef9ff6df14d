/** Which uploads go now. The others wait in the order of asking. */
import { MEGABYTE } from "@/core/helpers/files";

/**
 * How many uploads of at least so many bytes go at once. A browser opens six connections to a host, and the rest
 * of the app needs some of them. A voice note waits for no photos, and no photo for videos that a bad line never
 * brings to an end.
 */
const PLACES = [
  { from: 0, most: 3 },
  { from: MEGABYTE, most: 2 },
  { from: 10 * MEGABYTE, most: 1 },
];

interface Upload {
  size: number;
}

const going = new Set<Upload>();
/** The waiting uploads, each with the function that lets it begin. */
const waiting = new Map<Upload, () => void>();

const hasPlace = ({ size }: Upload) =>
  PLACES.every(
    ({ from, most }) =>
      size < from || [...going].filter((upload) => upload.size >= from).length < most,
  );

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
  const upload = { size };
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
