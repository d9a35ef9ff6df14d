import { useEffect, useLayoutEffect } from "react";
import { takeLostFocus } from "@/ui/kit/layers/focus";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import { catchSecondTap } from "@/ui/kit/layers/secondTap";

/**
 * The button that leads to a call's next stage goes with the old one, and would take the focus
 * along.
 */
export function useCallStage(stage: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each stage has buttons of its own
  useEffect(() => takeLostFocus(topLayerElement() ?? null), [stage]);
}

/**
 * For stages to which a tap leads: the second of two quick ones isn't meant for what comes in the button's place. A
 * call itself goes on without a tap, and whoever mutes or ends it at that moment means it.
 */
export function useTappedStage(stage: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each stage has buttons of its own
  useLayoutEffect(catchSecondTap, [stage]);
  useCallStage(stage);
}
