import { useEffect, useState } from "react";
import { getAccurateTime } from "@/core/clock";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { twoDigits } from "@/services/texts/formats";
import { TextButton } from "@/ui/kit/buttons/TextButton";

const PAUSE_MS = 90_000;
const TICK_MS = 1000;

function minutesAndSeconds(milliseconds: number): string {
  const seconds = Math.ceil(milliseconds / 1000);
  return `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

/** Reads the clock at every tick and counts nothing, so a phone that slept is right at once. */
function useTimeLeft(end: number): number {
  const [now, setNow] = useState(getAccurateTime);
  const left = Math.max(0, end - now);
  const isRunning = left > 0;
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setNow(getAccurateTime()), TICK_MS);
    return () => clearInterval(timer);
  }, [isRunning]);
  return left;
}

interface ResendProps {
  /** Resolves with whether a code was mailed: only those are counted. Never rejects. */
  onResend: () => Promise<boolean>;
}

/** Asks for another code, as often as is allowed and some time after the last one. */
export function ResendCode({ onResend }: ResendProps) {
  const [sent, setSent] = useState(() => ({ at: getAccurateTime(), again: 0 }));
  const [isBusy, setBusy] = useState(false);
  const left = useTimeLeft(sent.at + PAUSE_MS);
  const isUsedUp = sent.again >= globalState.resendCount;

  async function resend(): Promise<void> {
    setBusy(true);
    if (await onResend()) setSent({ at: getAccurateTime(), again: sent.again + 1 });
    setBusy(false);
  }

  return (
    <TextButton disabled={isBusy || left > 0 || isUsedUp} onClick={() => void resend()}>
      {left > 0 ? translateText("RESEND_IN", minutesAndSeconds(left)) : translateText("RESEND")}
    </TextButton>
  );
}
