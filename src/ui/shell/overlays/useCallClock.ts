import { useEffect, useState } from "react";
import { steadyTime } from "@/core/time/clock";
import { minutesAndSeconds, twoDigits } from "@/services/texts/formats";

const SECOND_MS = 1000;

function clockOf(seconds: number): string {
  const hours = seconds >= 3600 ? `${twoDigits(seconds / 3600)} : ` : "";
  return hours + minutesAndSeconds(seconds % 3600);
}

/** How long a call has lasted since `startedAt`, in server time. It stands still while `isRunning` is false. */
export function useCallClock(startedAt: number | null, isRunning = true): string {
  const [now, setNow] = useState(steadyTime);
  useEffect(() => {
    if (!isRunning) return;
    setNow(steadyTime());
    const timer = setInterval(() => setNow(steadyTime()), SECOND_MS);
    return () => clearInterval(timer);
  }, [isRunning]);
  return clockOf(startedAt ? Math.max(now - startedAt, 0) / SECOND_MS : 0);
}
