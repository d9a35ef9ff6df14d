import { createContext, useEffect, useEffectEvent, useState } from "react";
import { createStore, type Readable } from "@/core/createStore";
import { createBackHandlers } from "@/device/shared/backHandlers";
import type { Step } from "@/ui/kit/oncePainted";

export type BackHandlers = ReturnType<typeof createBackHandlers>;

/** How a view stands in its place. In stores, so that a move draws again only the views that ask for it. */
export interface Standing {
  /** In front of the stack, the selected tab, or an open modal. Layers above don't count. */
  isFocused: Readable<boolean>;
  /** Taken away, and drawn only until it has slid out. */
  isRemoved: Readable<boolean>;
}

/** Where a view is drawn. */
export interface Place extends Standing {
  kind: "screen" | "tab" | "cover" | "sheet";
  /** The route of a screen, and of what stands in one. */
  routeId?: number;
  /** Takes this very view away; absent where there is nothing to go back to. */
  leave?: (() => void) | undefined;
  backHandlers: BackHandlers;
  /** Somebody at the lock has asked for it. Anything else is drawn behind that. */
  isOverLock?: boolean;
}

export const PlaceContext = createContext<Place>({
  kind: "screen",
  isFocused: createStore(true),
  isRemoved: createStore(false),
  backHandlers: createBackHandlers(),
});

/** For whoever draws a place. All that go hear of a move before any that comes. */
export function useStanding(isFocused: boolean, isRemoved = false): Standing {
  const [standing] = useState(() => ({
    isFocused: createStore(isFocused),
    isRemoved: createStore(isRemoved),
  }));
  const go = useEffectEvent(() => {
    if (!isFocused) standing.isFocused.set(false);
    if (isRemoved) standing.isRemoved.set(true);
  });
  useEffect(() => {
    standing.isRemoved.set(isRemoved);
    standing.isFocused.set(isFocused);
    return () => go();
  }, [standing, isFocused, isRemoved]);
  return standing;
}

/** Runs the step each time that the value becomes the wanted one, and then what that has returned when it ends. */
export function whileIs(value: Readable<boolean>, wanted: boolean, step: Step): () => void {
  let isOn = false;
  let end: ReturnType<Step>;
  function follow(isWanted = value.get() === wanted): void {
    if (isWanted === isOn) return;
    isOn = isWanted;
    if (isOn) end = step();
    else end?.();
  }
  follow();
  const stop = value.subscribe(() => follow());
  return () => {
    stop();
    follow(false);
  };
}
