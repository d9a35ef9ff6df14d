/** What a view can ask, or be told, about the place in which it is drawn. */
import { use, useEffect, useEffectEvent } from "react";
import { useStore } from "@/core/createStore";
import type { BackSource } from "@/device";
import type { Step } from "@/ui/kit/oncePainted";
import { PlaceContext, whileIs } from "../views/placeContext";

export function useIsFocused(): boolean {
  return useStore(use(PlaceContext).isFocused);
}

/**
 * Runs at every focus. What it returns runs at the blur that follows, or when the view goes. For a view that follows
 * by itself all that it shows, and so isn't drawn again at each move.
 */
export function useQuietFocusEffect(onFocus: Step): void {
  const { isFocused } = use(PlaceContext);
  const focus = useEffectEvent(onFocus);
  useEffect(() => whileIs(isFocused, true, () => focus()), [isFocused]);
}

/** The same for any other. Drawn again, it also shows what was changed on the page that lay over it. */
export function useFocusEffect(onFocus: Step): void {
  useIsFocused();
  useQuietFocusEffect(onFocus);
}

/** Runs once when the view is taken away, by whatever means, before it has slid out. */
export function useBeforeRemove(onRemove: () => void): void {
  const { isRemoved } = use(PlaceContext);
  const remove = useEffectEvent(onRemove);
  useEffect(() => whileIs(isRemoved, false, () => () => remove()), [isRemoved]);
}

/** Asked about the back key, Escape and the edge swipe while focused. True keeps the view. */
export function useBackHandler(onBack: (source: BackSource) => boolean): void {
  const { backHandlers } = use(PlaceContext);
  const back = useEffectEvent(onBack);
  useQuietFocusEffect(() => backHandlers.addHandler((source) => back(source)));
}

/** For a header's back control: a second tap can't take the screen below as well. */
export function useLeave(): (() => void) | undefined {
  // As for a focus: most pages read what they show as they are drawn.
  useIsFocused();
  return use(PlaceContext).leave;
}
