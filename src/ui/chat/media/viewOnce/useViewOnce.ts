import { useEffect, useEffectEvent, useState } from "react";
import { toastFailure } from "@/api/tellFailure";
import { createPausable } from "@/core/async/pausable";
import { translateText } from "@/core/texts";
import { destroyViewOnce } from "@/messaging/media/viewOnce";
import type { MessageRecord } from "@/wire/records/message";
import { isReceivedViewOnce } from "../../bubbles/quote/quoteRules";
import { spendViewOnce } from "./viewOnce";

const STAYS_MS = 5000;

interface Watching {
  /** A person can see the viewer. */
  isWatched: boolean;
  onOver(): void;
}

/**
 * Keeps a received view-once file hidden until it has loaded and is spent, and closes its viewer
 * soon after. What covers the viewer hides the file, and stops its time. One that the browser can't
 * show is not spent. Any other message is shown at once.
 */
export function useViewOnce(message: MessageRecord, { isWatched, onOver }: Watching) {
  const isGuarded = isReceivedViewOnce(message);
  const [lengthMs, setLengthMs] = useState<number>();
  const [isDue, setDue] = useState(false);
  /** Starts the time that is left. Only a spent file has it. */
  const [goOn, setGoOn] = useState<() => () => void>();
  const close = useEffectEvent(onOver);
  if (isGuarded && isWatched && lengthMs !== undefined && !isDue) setDue(true);

  useEffect(() => {
    if (!isDue || lengthMs === undefined) return;
    const spending = spendViewOnce(message).catch((error: unknown) => {
      toastFailure("Opening a view-once message", error, translateText("SOMETHING_WENT_WRONG"));
      return false;
    });
    let isOpen = true;
    void spending.then((mayShow) => {
      if (!isOpen) return;
      if (!mayShow) return close();
      setGoOn(() => createPausable(lengthMs + STAYS_MS, () => close()));
    });
    return () => {
      isOpen = false;
      void spending.then((wasSpent) => (wasSpent ? destroyViewOnce(message) : undefined));
    };
  }, [isDue, lengthMs, message]);

  useEffect(() => (isWatched ? goOn?.() : undefined), [isWatched, goOn]);

  return {
    isHidden: isGuarded && !(goOn && isWatched),
    /** With a video's length in seconds. Only the first call counts. */
    onLoaded(seconds = 0): void {
      setLengthMs((known) => known ?? (Number.isFinite(seconds) ? Math.max(seconds, 0) * 1000 : 0));
    },
  };
}
