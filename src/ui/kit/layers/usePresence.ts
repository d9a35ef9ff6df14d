import { useEffect, useEffectEvent, useState } from "react";

/** `--time-out` of the tokens. */
const CLOSING_MS = 180;

/** True while `open`, and for as long after as a layer takes to leave. Reopening cuts that short. */
export function usePresence(open: boolean, onClosed?: () => void): boolean {
  const [present, setPresent] = useState(open);
  if (open && !present) setPresent(true);
  const finish = useEffectEvent(() => {
    setPresent(false);
    onClosed?.();
  });
  useEffect(() => {
    if (open || !present) return;
    const timer = setTimeout(() => finish(), CLOSING_MS);
    return () => clearTimeout(timer);
  }, [open, present]);
  return open || present;
}

/** What `shown` holds, and for as long as it takes to leave, what it held last. */
export function useLingering<Shown>(shown: Shown | null | undefined): Shown | null | undefined {
  const [last, setLast] = useState(shown);
  if (shown && shown !== last) setLast(shown);
  return usePresence(Boolean(shown)) ? last : undefined;
}

export interface PresenceProps {
  open: boolean;
  /** Asks the owner to close it; a layer never closes by itself. */
  onClose?: () => void;
  /** The layer has left the screen. */
  onClosed?: () => void;
  /** The name a screen reader announces. */
  label: string;
  "data-testid"?: string;
}
