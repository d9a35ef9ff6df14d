import { useEffect } from "react";
import { takeLostFocus } from "@/ui/kit/layers/focus";
import { topLayerElement } from "@/ui/kit/layers/layerStack";

/**
 * The button that leads to a call's next stage goes with the old one, and would take the focus
 * along.
 */
export function useFocusInCall(stage: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each stage has buttons of its own
  useEffect(() => takeLostFocus(topLayerElement() ?? null), [stage]);
}
