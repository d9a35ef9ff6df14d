import { device } from "@/device";
import { recordFrom } from "@/wire/json";
import { accountKey } from "./account";
import { logFailure } from "./debugLog";
import { prefService } from "./prefs";

/** The unsent text of a chat. */
export interface ChatDraft {
  mentionsArray: unknown[];
  mentionIndex: number;
  value: string;
}

/** A voice note that was recorded and not yet sent. */
export interface VoiceDraft {
  /** The file to send, after the voice filter if there is one. */
  path: string;
  originalPath: string;
  recordTimer: string;
  durationInSeconds: number;
  isAlteredVoice: boolean;
}

const EMPTY_DRAFT: ChatDraft = { mentionsArray: [], mentionIndex: 0, value: "" };

export function getDraftKey(chatId: string, userNumber?: string): string {
  return accountKey(`draft_${chatId}`, userNumber);
}

export function getVoiceDraftKey(chatId: string, userNumber?: string): string {
  return accountKey(`voiceDraft_${chatId}`, userNumber);
}

/** What the chat list shows as the draft: its text, "voice" for a recording, or nothing. */
export function getChatDraftValue(chatId: string): string {
  const { value } = recordFrom(prefService.getSetting(getDraftKey(chatId)));
  if (typeof value === "string" && value) return value;
  return prefService.getSetting(getVoiceDraftKey(chatId)) ? "voice" : "";
}

export function clearDraftInPreference(chatId: string, userNumber?: string): void {
  prefService.setSetting(getDraftKey(chatId, userNumber), JSON.stringify(EMPTY_DRAFT));
}

async function deleteRecording(path: string): Promise<void> {
  try {
    if ((await device.files.stat(path))?.isDirectory === false) await device.files.remove(path);
  } catch (error) {
    logFailure("Deleting a voice draft", error);
  }
}

export async function clearVoiceDraftInPreference(
  chatId: string,
  userNumber?: string,
): Promise<void> {
  const key = getVoiceDraftKey(chatId, userNumber);
  const stored = prefService.getSetting(key);
  if (!stored) return;
  const { path, originalPath } = recordFrom(stored);
  for (const file of new Set([path, originalPath])) {
    if (typeof file === "string" && file) await deleteRecording(file.replace(/^file:\/\//, ""));
  }
  // A new recording may have been made while the files went.
  if (prefService.getSetting(key) === stored) prefService.removeSetting(key);
}
