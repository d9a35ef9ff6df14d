/** What a view can ask, or be told, about the place in which it is drawn. */
import { use, useEffect, useEffectEvent } from "react";
import type { BackSource } from "@/device";
import { PlaceContext } from "../views/placeContext";

export function useIsFocused(): boolean {
  return use(PlaceContext).isFocused;
}

/** Runs at every focus. What it returns runs at the blur that follows, or when the view goes. */
// biome-ignore lint/suspicious/noConfusingVoidType: as for an effect, returning nothing is fine
export function useFocusEffect(onFocus: () => void | (() => void)): void {
  const isFocused = useIsFocused();
  const focus = useEffectEvent(onFocus);
  useEffect(() => (isFocused ? focus() : undefined), [isFocused]);
}

/** Runs once when the view is taken away, by whatever means, before it has slid out. */
export function useBeforeRemove(onRemove: () => void): void {
  const { isRemoved } = use(PlaceContext);
  const remove = useEffectEvent(onRemove);
  useEffect(() => (isRemoved ? undefined : () => remove()), [isRemoved]);
}

/** Asked about the back key, Escape and the edge swipe while focused. True keeps the view. */
export function useBackHandler(onBack: (source: BackSource) => boolean): void {
  const { isFocused, backHandlers } = use(PlaceContext);
  const back = useEffectEvent(onBack);
  useEffect(
    () => (isFocused ? backHandlers.addHandler((source) => back(source)) : undefined),
    [isFocused, backHandlers],
  );
}

/** For a header's back control: a second tap can't take the screen below as well. */
export function useLeave(): (() => void) | undefined {
  return use(PlaceContext).leave;
}
