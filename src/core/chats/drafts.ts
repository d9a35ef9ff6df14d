import { device } from "@/device";
import { currentUserNumber } from "../account";
import { isConcealing } from "../appLock";
import { tolerate } from "../debugLog";
import { prefs } from "../prefs";
import { chatWords } from "../prefs/accountPrefs";
import { leftTexts } from "./sentTexts";

/** A voice note that was recorded and not yet sent. */
export interface VoiceDraft {
  /** The file to send, after the voice filter if there is one. */
  path: string;
  originalPath: string;
  recordTimer: string;
  durationInSeconds: number;
  isAlteredVoice: boolean;
}

/** The preferences in which something waits to be sent. An edit goes with its message. */
export const UNSENT = (Object.keys(chatWords) as (keyof typeof chatWords)[]).filter(
  (name) => name !== "edit",
);
/** The same without the recording, whose files go with it. */
export const UNSENT_WORDS = UNSENT.filter((name) => name !== "voiceDraft");

/** What the chat list shows as the draft: its text, "voice" for a recording, or nothing. */
export function getChatDraftValue(chatId: string): string {
  const account = currentUserNumber();
  const { value } = prefs.draft.of(chatId, account).get();
  if (typeof value === "string" && value) return value;
  // One that knows its message is most likely in that.
  const left = leftTexts(chatId, account).find(({ text }) => !text.edits);
  if (left) return String(left.text.value);
  return prefs.voiceDraft.of(chatId, account).isStored() ? "voice" : "";
}

/** A note waits in the chat. The next one begins once that is sent or discarded. */
export function hasVoiceDraft(chatId: string, account = currentUserNumber()): boolean {
  return !isConcealing() && prefs.voiceDraft.of(chatId, account).isStored();
}

export function clearDraftInPreference(chatId: string, userNumber = currentUserNumber()): void {
  for (const name of UNSENT_WORDS) prefs[name].of(chatId, userNumber).erase();
}

export async function clearVoiceDraftInPreference(
  chatId: string,
  userNumber = currentUserNumber(),
): Promise<void> {
  const draft = prefs.voiceDraft.of(chatId, userNumber);
  if (!draft.isStored()) return;
  const { path, originalPath } = draft.get();
  for (const file of new Set([path, originalPath])) {
    if (typeof file !== "string" || !file) continue;
    await tolerate("Deleting a voice draft", device.files.removeFiles([file]));
  }
  // A new recording may have been made while the files went.
  if (draft.get().path === path) draft.remove();
}
