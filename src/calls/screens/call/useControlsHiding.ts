import { useEffect, useState } from "react";
import type { Call } from "@/calls/currentCall";
import { onceUnused } from "./onceUnused";

const HIDE_AFTER_MS = { script: 10_000, device: 6000 };

/** Hidden controls can't be reached, and whoever goes by keyboard would lose the place. */
const isInUse = () => document.activeElement?.matches("button:focus-visible") ?? false;

/** While somebody is to be seen, the controls leave the picture free; a press brings them back. */
export function useControlsHiding({ isAudio, phase, path, participants }: Call) {
  const isSeen = participants.some(({ stream, isCameraOff }) => stream && !isCameraOff);
  const mayHide = !isAudio && phase === "connected" && isSeen;
  const [isHidden, setHidden] = useState(false);
  if (isHidden && !mayHide) setHidden(false);
  useEffect(() => {
    if (!mayHide || isHidden) return;
    return onceUnused(window, HIDE_AFTER_MS[path], isInUse, () => setHidden(true));
  }, [mayHide, isHidden, path]);
  return { mayHide, isHidden, toggle: () => setHidden(!isHidden) };
}
