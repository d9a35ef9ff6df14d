import { onTestFinished } from "vitest";

/** Counts as the phones do, so that a busy machine stretches it as much as their own seconds. */
export function startStopwatch(): () => number {
  let seconds = 0;
  const timer = setInterval(() => seconds++, 1000);
  onTestFinished(() => clearInterval(timer));
  return () => seconds;
}
