/*
 * Ties a studio and its torch to React components. One hook opens the studio on mounting and
 * closes it on unmounting; the other follows whichever camera that studio has at the moment.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useState } from "react";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import type { FlashMode } from "@/device";
import { type Opening, openStudio, type Studio, type StudioEvents } from "./studio";

/** However the component goes, the camera goes off with it. */
export function useStudio(opening: Opening, events: StudioEvents): Studio | undefined {
  // Undefined in the first render, since the studio is opened only in the effect.
  const [studio, setStudio] = useState<Studio>();
  // The studio outlives many renders, and effect events let it reach the handlers of the latest
  // one.
  const onClip = useEffectEvent(events.onClip);
  const onGone = useEffectEvent(events.onGone);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is opened once
  useLayoutEffect(() => {
    const opened = openStudio(opening, { onClip: (clip) => onClip(clip), onGone: () => onGone() });
    setStudio(opened);
    return opened.close;
  }, []);
  return studio;
}

/**
 * "auto" lights no torch here; only "on" does.
 */
const NEXT: Record<FlashMode, FlashMode> = { off: "on", on: "auto", auto: "off" };

/** The flash's mode, and the light that burns while `isLit`. */
export function useFlash(studio: Studio, isLit: boolean) {
  const camera = useStore(studio, (state) => state.camera);
  const [mode, setMode] = useState<FlashMode>("off");
  const isBurning = isLit && mode === "on";
  useEffect(() => {
    // Runs for a new camera too, so a torch that should burn is lit again after a switch.
    if (camera?.hasTorch) inBackground("Switching the torch", camera.setTorch(isBurning));
  }, [camera, isBurning]);
  return { mode, hasTorch: camera?.hasTorch ?? false, cycle: () => setMode(NEXT[mode]) };
}
