import type { AccountRecord } from "@/wire/records/account";
import { currentUserNumber } from "../account";
import type { Asked } from "../async/newestWord";
import { EListners } from "../channels";
import { emitLocalEvent } from "../events";
import { globalState } from "../globalState";
import { type PerAccount, type Pref, prefs } from "../prefs";
import { getAccurateTime } from "../time/clock";
import { ownSettings } from "./current";
import type { Corvel } from "./record";

/** The account's chats wait at the server for a mailed code. */
export function isSecondStepOwed({ isEnabledTwoFactor, is2FAVerified }: Corvel): boolean {
  return Boolean(isEnabledTwoFactor) && !is2FAVerified;
}

export function getYarvoHelperSettingForUser(setting: PerAccount<Pref<boolean, true>>): boolean {
  return setting.of(currentUserNumber()).get();
}

/**
 * Moves the account's self-destruct deadline to that many seconds from now. A phone's clock may have
 * been set back, and once it is right again the deadline would have passed.
 */
export function setSelfDestructionTime(seconds: number, userNumber = currentUserNumber()): void {
  const now = Math.max(getAccurateTime(), prefs.lastServerTime.get());
  const deadline = prefs.SELF_DESTRUCTION_TIME.of(userNumber);
  // If nothing has room for the new one, the old one goes: it would take chats that are in use.
  deadline.save(now + seconds * 1000).catch(deadline.erase);
}

export function turnOnSelfDestruction(
  durationId: string,
  seconds: number,
  account = currentUserNumber(),
): void {
  ownSettings.noteChange("selfDestruct");
  prefs.SELF_DESTRUCTION_ID.of(account).set(durationId);
  setSelfDestructionTime(seconds, account);
}

export function turnOffSelfDestruction(account = currentUserNumber()): void {
  ownSettings.noteChange("selfDestruct");
  prefs.SELF_DESTRUCTION_ID.of(account).remove();
  prefs.SELF_DESTRUCTION_TIME.of(account).remove();
}

/** Seconds; empty for never. */
async function takeOverPurge(age: string, account: string): Promise<void> {
  ownSettings.noteChange("purge");
  await prefs.PURGE_MESSAGE_ID.of(account).save(age);
  emitLocalEvent(EListners.purgeMessageEvent, age);
}

/** An empty id for never. */
function takeOverSelfDestruct(durationId: string, durationSeconds: number, account: string): void {
  // A period that can't be read must not become a deadline that has already passed.
  if (durationId && !(durationSeconds > 0)) return;
  if (durationId) turnOnSelfDestruction(durationId, durationSeconds, account);
  else turnOffSelfDestruction(account);
  emitLocalEvent(EListners.emitSelfDestruct, durationId ? { durationId, durationSeconds } : "");
}

/**
 * Both rules as the server has them: they may have been chosen, or given up, on another device. One that was
 * changed here since the server was asked stays, and the result tells that there was any.
 */
export async function adoptRetentionRules(
  server: Pick<AccountRecord, "isPurge" | "purge" | "isSelfDestruct" | "selfDestruct">,
  account: string,
  asked: Asked,
): Promise<boolean> {
  const purge = server.isPurge ? server.purge : "";
  const id = server.isSelfDestruct ? server.selfDestruct : "";
  const isNewPurge = purge !== prefs.PURGE_MESSAGE_ID.of(account).get();
  const isNewPeriod = id !== prefs.SELF_DESTRUCTION_ID.of(account).get();
  const isPurgeOutrun = isNewPurge && ownSettings.isOutrun("purge", asked);
  const isPeriodOutrun = isNewPeriod && ownSettings.isOutrun("selfDestruct", asked);
  if (isNewPeriod && !isPeriodOutrun) {
    const { durationSeconds = 0 } = globalState.selfDestructDurations[id] ?? {};
    takeOverSelfDestruct(id, durationSeconds, account);
  }
  if (isNewPurge && !isPurgeOutrun) await takeOverPurge(purge, account);
  return isPurgeOutrun || isPeriodOutrun;
}
