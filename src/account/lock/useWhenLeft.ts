import { useEffect, useEffectEvent } from "react";
import { device } from "@/device";

/** Whoever comes back may be somebody else, who mustn't finish what was half typed. So the step empties it. */
export function useWhenLeft(empty: () => void): void {
  const leave = useEffectEvent(empty);
  useEffect(
    () =>
      device.appState.onChange((state) => {
        if (state === "background") leave();
      }),
    [],
  );
}
