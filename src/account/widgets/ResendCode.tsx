import { useState } from "react";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { useBusy } from "@/ui/kit/useBusy";
import { useCountdown } from "@/ui/kit/useCountdown";

const PAUSE_MS = 90_000;

interface ResendProps {
  /** Resolves with whether a code was mailed: only those are counted. Never rejects. */
  onResend: () => Promise<boolean>;
}

/** Asks for another code, as often as is allowed and some time after the last one. */
export function ResendCode({ onResend }: ResendProps) {
  const [sent, setSent] = useState(() => ({ at: getAccurateTime(), again: 0 }));
  const [isBusy, whileBusy] = useBusy();
  const timeLeft = useCountdown(sent.at + PAUSE_MS);
  const isUsedUp = sent.again >= globalState.resendCount;

  async function resend(): Promise<void> {
    if (await onResend()) setSent({ at: getAccurateTime(), again: sent.again + 1 });
  }

  return (
    <TextButton
      disabled={isBusy || timeLeft !== "" || isUsedUp}
      onClick={() => void whileBusy(resend)}
    >
      {timeLeft ? translateText("RESEND_IN", timeLeft) : translateText("RESEND")}
    </TextButton>
  );
}
