import type { KeyboardEvent } from "react";
import { isSubmitKey } from "@/ui/kit/fields/TextField";

/** A keyboard on the screen leaves the page less than this share of its height. */
const SHARE_ABOVE_KEYBOARD = 0.7;

/** An iPad on its side still gives the height that it has upright. An old one doesn't say how it is held. */
function screenHeight(): number {
  const { width, height, orientation } = screen;
  const isOnItsSide = orientation?.type.startsWith("landscape");
  return isOnItsSide ? Math.min(width, height) : height;
}

export function isFromScreenKeyboard({ code }: Pick<KeyboardEvent, "code">): boolean {
  const height = visualViewport?.height ?? innerHeight;
  const isSqueezed = height < screenHeight() * SHARE_ABOVE_KEYBOARD;
  return code === "" || (isSqueezed && matchMedia("(pointer: coarse)").matches);
}

/** On a keyboard of keys Enter sends and Shift+Enter breaks the line; on the screen it only breaks. */
export function isSendKey(event: KeyboardEvent): boolean {
  if (!isSubmitKey(event) || event.shiftKey) return false;
  return event.ctrlKey || event.metaKey || !isFromScreenKeyboard(event);
}
