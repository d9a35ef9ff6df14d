/** Which preferences a start waits for. */
import type { Shelf } from "@/device";
import { accountPrefs, chatWords } from "./accountPrefs";
import { type Declaration, patternOf } from "./declare";
import { devicePrefs } from "./devicePrefs";

const later = Object.values<Declaration>(accountPrefs)
  .filter(({ owner }) => owner === "friend" || owner === "chat")
  .map(patternOf);

/** There are few at a time. */
const alone = Object.values<Declaration>(chatWords).map(patternOf);

/** The page's first picture needs one, the early pad. Those that grow with the friends and chats are read later. */
export function shelfOf(key: string): Shelf {
  if (key === devicePrefs.EARLY_PAD.key) return "opening";
  if (alone.some((pattern) => pattern.test(key))) return "alone";
  return later.some((pattern) => pattern.test(key)) ? "later" : "start";
}
