import { useEffect, useEffectEvent, useState } from "react";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { countdownLabel } from "./expiry";

const TICK_MS = 1000;

interface TimerProps {
  /** Seconds that the message lives. */
  data: number;
  /** When its clock started. While that is empty, the whole time shows. */
  startTimer: string;
  /** Called once, when the time is over. */
  callback?: () => void;
  className?: string;
}

function secondsLeft(data: number, startTimer: string): number {
  if (!startTimer) return data;
  return Math.min(data, data - (getAccurateTime() - Number(startTimer)) / 1000);
}

/** Reads the clock at every tick and counts nothing, so a phone that slept is right at once. */
export function TimerComponent({ data, startTimer, callback, className }: TimerProps) {
  const [label, setLabel] = useState(() => countdownLabel(secondsLeft(data, startTimer)));
  const finish = useEffectEvent(() => callback?.());

  useEffect(() => {
    if (!startTimer) return;
    let timer = 0;
    function tick(): void {
      const left = secondsLeft(data, startTimer);
      setLabel(countdownLabel(left));
      if (left < 0) finish();
      else timer = window.setTimeout(tick, ((left * 1000) % TICK_MS) + 1);
    }
    tick();
    return () => clearTimeout(timer);
  }, [data, startTimer]);

  return (
    <span
      role="timer"
      aria-label={translateText("DISAPPEARS_IN", label)}
      data-testid="timerComponnet"
      className={className}
    >
      {label}
    </span>
  );
}
