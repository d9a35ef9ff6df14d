/** What is asked of the companion app. It answers later, when it opens this app again. */
import { logFailure } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { type CompanionReply, device } from "@/device";
import { numberFrom, textFrom } from "@/wire/fields";
import { backupAccount } from "../account";
import { backupState } from "../backupState";
import { vemmoExportDir } from "../companionFolders";
import { CONTRACT, readMirrorIndex, scheduleOf, settingsOf } from "./mirrorIndex";

/**
 * Asked anew at each call and stored nowhere, so an app installed or removed meanwhile is noticed.
 */
export const isVemmoInstalled = (): Promise<boolean> => device.companion.isInstalled();

/** Resolves with "ok", or with the companion app's word for why not. */
export async function askCompanion(what: string, asked: Promise<CompanionReply>): Promise<string> {
  try {
    const reply = await asked;
    return reply.status === "ok" ? "ok" : reply.data;
  } catch (error) {
    // A rejected call is logged and becomes a plain word, so the callers below compare words and
    // need no catch of their own for it.
    logFailure(what, error);
    return "failed";
  }
}

/**
 * Being "asked" means that the request was accepted, not that a backup has come. The mark for that
 * wait isn't set here but by `markAwaitingVemmoRestore`.
 */
export async function requestRestoreFromVemmo(
  given?: string,
): Promise<"asked" | "not_installed" | "no_receiver" | "failed"> {
  const account = backupAccount(given);
  if (!account) return "failed";
  const request = device.companion.requestBackupFromVemmo(account);
  const answer = await askCompanion("Asking the companion app for the backup", request);
  if (answer === "ok") return "asked";
  // Two reasons are passed on as they are, any other word is folded into "failed".
  return answer === "not_installed" || answer === "no_receiver" ? answer : "failed";
}

export function isAwaitingVemmoRestore(account?: string): boolean {
  const user = backupAccount(account);
  return user !== "" && backupPrefs.vemmoRestoreAsked.of(user).get();
}

/** The mark outlives a restart, until the backup has come. */
export function markAwaitingVemmoRestore(account: string, isAwaited: boolean): void {
  // The preference belongs to the one account, while the shared state below holds a single flag
  // with no account in it.
  const asked = backupPrefs.vemmoRestoreAsked.of(account);
  if (isAwaited) asked.set(true);
  else asked.remove();
  backupState.set({ awaitingVemmoRestore: isAwaited });
}

/**
 * Reads the mirror's revision without raising it, as nothing is written here. Schedule and
 * settings come from the preferences, so they hold good even when no index can be read.
 */
export async function vemmoHandoffPayload(account: string, request: string): Promise<string> {
  const index = await readMirrorIndex(account);
  return JSON.stringify({
    quon: account,
    ...CONTRACT,
    request,
    revision: numberFrom(index?.revision),
    updatedAt: textFrom(index?.updatedAt),
    schedule: scheduleOf(account),
    settings: settingsOf(account),
  });
}

export async function openVemmoApp(
  given?: string,
  request = "save",
): Promise<"opened" | "not_installed" | "failed"> {
  const account = backupAccount(given);
  if (!account) return "failed";
  const payload = await vemmoHandoffPayload(account, request);
  // The folder is undefined only for an empty account, which has been turned away above.
  const opening = device.companion.openVemmoApp(account, vemmoExportDir(account) ?? "", payload);
  const answer = await askCompanion("Opening the companion app", opening);
  if (answer === "ok") return "opened";
  return answer === "not_installed" ? answer : "failed";
}
