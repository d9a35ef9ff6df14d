import { createContext } from "react";
import { createBackHandlers } from "@/device/shared/backHandlers";

export type BackHandlers = ReturnType<typeof createBackHandlers>;

/** Where a view is drawn, and how it stands there. */
export interface Place {
  kind: "screen" | "tab" | "cover" | "sheet";
  /** In front of the stack, the selected tab, or an open modal. Layers above don't count. */
  isFocused: boolean;
  /** Taken away, and drawn only until it has slid out. */
  isRemoved: boolean;
  /** Takes this very view away; absent where there is nothing to go back to. */
  leave?: () => void;
  backHandlers: BackHandlers;
}

export const PlaceContext = createContext<Place>({
  kind: "screen",
  isFocused: true,
  isRemoved: false,
  backHandlers: createBackHandlers(),
});
