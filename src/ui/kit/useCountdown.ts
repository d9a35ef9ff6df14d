import { useEffect, useReducer } from "react";
import { getAccurateTime } from "@/core/time/clock";
import { minutesAndSeconds } from "@/services/texts/formats";

const SECOND_MS = 1000;

/**
 * The minutes and seconds until `end` on the server's clock, empty from then on. It reads the clock each
 * time and counts nothing, so a phone that slept is right at once.
 */
export function useCountdown(end: number): string {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const seconds = Math.ceil((end - getAccurateTime()) / SECOND_MS);
  const isRunning = seconds > 0;
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(redraw, SECOND_MS);
    return () => clearInterval(timer);
  }, [isRunning]);
  return isRunning ? minutesAndSeconds(seconds) : "";
}
