import { onceUncovered } from "@/core/appLock";

/** A page in the background draws no frame, and the work is due there too. */
const FRAME_MS = 200;

// biome-ignore lint/suspicious/noConfusingVoidType: as for an effect, returning nothing is fine
export type Step = () => void | (() => void);

/**
 * Runs the step once this screen has been seen: after the next frame or, under a lock, after the first without it.
 * The result calls it off, or ends what it has begun, if the step has returned a way to do that.
 */
export function oncePainted(step: Step): () => void {
  let end: ReturnType<Step>;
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
    end = step();
  }
  return () => {
    callOff();
    cancelAnimationFrame(frame);
    clearTimeout(timer);
    end?.();
  };
}
