import type { Step } from "@/ui/kit/oncePainted";

/** `--time-layout` of the tokens. */
export const SLIDE_MS = 300;
/** A new screen slides in with its view, or after so long without. */
export const AWAITED_MS = 600;

/**
 * For what nobody sees of a new screen while that slides in, which wants each frame. The result calls the step off, or
 * ends what it has begun.
 */
export function onceSlidIn(step: Step): () => void {
  let end: ReturnType<Step>;
  const timer = setTimeout(() => {
    end = step();
  }, SLIDE_MS);
  return () => {
    clearTimeout(timer);
    end?.();
  };
}
