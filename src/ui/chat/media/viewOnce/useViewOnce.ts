import { useEffect, useEffectEvent, useState } from "react";
import { toastFailure } from "@/api/tellFailure";
import { translateText } from "@/core/texts";
import { destroyViewOnce } from "@/messaging/media/viewOnce";
import type { MessageRecord } from "@/wire/records/message";
import { isReceivedViewOnce } from "../../bubbles/quote/quoteRules";
import { spendViewOnce } from "./viewOnce";

const STAYS_MS = 5000;

/**
 * Keeps a received view-once file hidden until it has loaded and is spent, and closes its viewer
 * soon after. One that the browser can't show is not spent. Any other message is shown at once.
 */
export function useViewOnce(message: MessageRecord, onOver: () => void) {
  const isGuarded = isReceivedViewOnce(message);
  const [lengthMs, setLengthMs] = useState<number>();
  const [isSpent, setSpent] = useState(false);
  const close = useEffectEvent(onOver);

  useEffect(() => {
    if (!isGuarded || lengthMs === undefined) return;
    const spending = spendViewOnce(message).catch((error: unknown) => {
      toastFailure("Opening a view-once message", error, translateText("SOMETHING_WENT_WRONG"));
      return false;
    });
    let isOpen = true;
    let timer = 0;
    void spending.then((mayShow) => {
      if (!isOpen) return;
      if (!mayShow) return close();
      setSpent(true);
      timer = window.setTimeout(() => close(), lengthMs + STAYS_MS);
    });
    return () => {
      isOpen = false;
      clearTimeout(timer);
      void spending.then((wasSpent) => (wasSpent ? destroyViewOnce(message) : undefined));
    };
  }, [isGuarded, lengthMs, message]);

  return {
    isHidden: isGuarded && !isSpent,
    /** With a video's length in seconds. Only the first call counts. */
    onLoaded(seconds = 0): void {
      setLengthMs((known) => known ?? (Number.isFinite(seconds) ? Math.max(seconds, 0) * 1000 : 0));
    },
  };
}
