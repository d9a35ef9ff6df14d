import { onceUncovered } from "@/core/appLock";

/** A page in the background draws no frame, and the work is due there too. */
const FRAME_MS = 200;

/**
 * Runs the step once this screen has been seen: after the next frame or, under a lock, after the first without it.
 * The result calls it off.
 */
export function oncePainted(step: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let frame = 0;
  const callOff = onceUncovered(() => {
    timer = setTimeout(run, FRAME_MS);
    frame = requestAnimationFrame(() => {
      clearTimeout(timer);
      timer = setTimeout(run);
    });
  });
  function run(): void {
    cancelAnimationFrame(frame);
    step();
  }
  return () => {
    callOff();
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
