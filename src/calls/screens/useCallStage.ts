import { useEffect, useLayoutEffect } from "react";
import { takeLostFocus } from "@/ui/kit/layers/focus";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import { catchSecondTap } from "@/ui/kit/layers/secondTap";

/**
 * The button that leads to a call's next stage goes with the old one. It would take the focus along, and leave the second
 * of two quick taps to what comes in its place.
 */
export function useCallStage(stage: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each stage has buttons of its own
  useLayoutEffect(catchSecondTap, [stage]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each stage has buttons of its own
  useEffect(() => takeLostFocus(topLayerElement() ?? null), [stage]);
}
