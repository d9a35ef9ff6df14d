import type { MouseEvent } from "react";

/**
 * Whether a finger or a mouse has made this click. A keyboard's has no detail. A screen reader's may have
 * one, as in Firefox, but names no kind of pointer, and no press goes before it.
 */
export function isByPointer({ detail, nativeEvent }: Pick<MouseEvent, "detail" | "nativeEvent">) {
  return detail > 0 && !("pointerType" in nativeEvent && nativeEvent.pointerType === "");
}
