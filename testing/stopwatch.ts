import { onTestFinished } from "vitest";

/** Counts as the phones do, so that a busy machine stretches it as much as their own seconds. */
export function startStopwatch(): () => number {
  let seconds = 0;
  const timer = setInterval(() => seconds++, 1000);
  onTestFinished(() => clearInterval(timer));
  return () => seconds;
}

/** Counts the seconds that this process has worked, however many others share the machine. */
export function startWorkMeter(): () => number {
  const start = process.cpuUsage();
  return () => process.cpuUsage(start).user / 1_000_000;
}
