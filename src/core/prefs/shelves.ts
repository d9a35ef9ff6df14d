/** Which preferences a start waits for. */
import type { Shelf } from "@/device";
import { accountPrefs } from "./accountPrefs";
import { type Declaration, patternOf } from "./declare";
import { devicePrefs } from "./devicePrefs";

const later = Object.values<Declaration>(accountPrefs)
  .filter(({ owner }) => owner === "friend" || owner === "chat")
  .map(patternOf);

const { draft, edit, caption, sentTexts, voiceDraft } = accountPrefs;
/** Somebody's words. There are few at a time. */
const alone = [draft, edit, caption, sentTexts, voiceDraft].map(patternOf);

/** The page's first picture needs one, the early pad. Those that grow with the friends and chats are read later. */
export function shelfOf(key: string): Shelf {
  if (key === devicePrefs.EARLY_PAD.key) return "opening";
  if (alone.some((pattern) => pattern.test(key))) return "alone";
  return later.some((pattern) => pattern.test(key)) ? "later" : "start";
}
