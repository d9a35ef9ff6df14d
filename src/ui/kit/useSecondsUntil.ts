import { useEffect, useState } from "react";
import { getAccurateTime } from "@/core/clock";

const SECOND_MS = 1000;

/** Counts down to `time` on the server's clock, also on a phone that has slept; 0 from then on. */
export function useSecondsUntil(time: number): number {
  const left = () => Math.max(0, Math.ceil((time - getAccurateTime()) / SECOND_MS));
  const [, setSeconds] = useState(left);
  const isAhead = left() > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: `left` follows `time`
  useEffect(() => {
    if (!isAhead) return;
    const timer = setInterval(() => setSeconds(left()), SECOND_MS);
    return () => clearInterval(timer);
  }, [time, isAhead]);
  return left();
}
