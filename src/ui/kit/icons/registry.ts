import { APP_ICONS } from "./appIcons";
import { GLYPHS } from "./glyphs";

/** After a change to either table, run `npx tsx scripts/make/icons.ts`. */
export const DRAWINGS = { ...APP_ICONS, ...GLYPHS };

export type IconName = keyof typeof DRAWINGS;

/**
 * On the lock, the chat list and a chat. Their sprite is small: for one icon a browser reads all of it, while somebody
 * waits.
 */
const FIRST_SEEN: ReadonlySet<string> = new Set([
  "backspace",
  "caret-down-bold",
  "caret-left",
  "caret-right-bold",
  "chat-teardrop-dots",
  "chat-teardrop-fill",
  "chats-teardrop-fill",
  "dots-three-vertical-bold",
  "download-simple",
  "gear-six",
  "lock-simple-fill",
  "magnifying-glass",
  "note-pencil",
  "phone",
  "plus",
  "prohibit",
  "star",
  "sticker",
  "timer",
  "tray",
  "user-circle",
  "user-fill",
  "user-plus",
  "users-three",
  "video-camera",
  "waveform-bold",
]);

export const isFirstSeen = (drawing: string): boolean => FIRST_SEEN.has(drawing);

/** The same drawing in the weight of settings plates. */
export function duotoneOf(drawing: string): string {
  return `${drawing.replace(/-(bold|fill|duotone)$/, "")}-duotone`;
}
