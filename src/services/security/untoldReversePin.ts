/** What a reverse PIN has yet to erase elsewhere, and mustn't any more. */
import { clearPendingChanges } from "@/backup/journal/file";
import { callOffPurge } from "@/backup/state/pendingPurges";
import { isHeldForPin } from "@/core/changedPin";
import { ownRecord } from "@/core/corvel/current";
import { backupEngine } from "@/core/engines/backup";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { REVERSE_PIN_EVENTS } from "@/transport";
import { forgetTypedOnceDone } from "../erasing/cutShort";

async function untoldEvents(account: string) {
  const waiting = await dbService.getPendingSocketEvents(account);
  return waiting.filter(({ eventName }) => REVERSE_PIN_EVENTS.includes(eventName));
}

function spareBackup(account: string): void {
  if (!callOffPurge(account)) return;
  // That has the erasure of all that the backup still holds, or gets it once the engine is there.
  backupEngine.tell("Clearing the change journal", () => clearPendingChanges(account));
}

const isUntold = (account: string, events: readonly unknown[]): boolean =>
  prefs.REVERSE_PIN_AT.of(account).get() > 0 || events.length > 0;

type Untold = Awaited<ReturnType<typeof untoldEvents>>;

async function forget(account: string, events: Untold): Promise<void> {
  // With the note: after a kill, the next start would take a purge that is left for one that was judged.
  if (isUntold(account, events)) spareBackup(account);
  prefs.REVERSE_PIN_AT.of(account).remove();
  prefs.REVERSE_PIN_CLOCK.of(account).remove();
  await forgetTypedOnceDone(account);
  // The chats may have gone on there, and come back with that phone's backup.
  await dbService.reopenAll(account);
  for (const { id } of events) await dbService.deletePendingSocketEvent(id, account);
}

/**
 * For an account that has been on another phone since. If others were told only now, the account
 * would leave the groups and lose the chats that have gone on there.
 */
export async function forgetUntoldReversePin(account: string): Promise<void> {
  await forget(account, await untoldEvents(account));
}

/** Spares the backup, the groups and the friends. What has gone here is offered from the backup. */
export async function callOffReversePin(account: string): Promise<void> {
  const events = await untoldEvents(account);
  if (isUntold(account, events)) await forget(account, events);
}

/**
 * Call it before this phone goes by `pin`, which may have been chosen elsewhere. With a line, the server would have
 * refused the reverse of the former one, and nobody would have been told either.
 */
export async function forgetFormerReversePin(account: string, pin: string): Promise<void> {
  // If the phone had the right PIN all along, it was the owner who entered that backwards.
  if (isHeldForPin() && ownRecord.get().pin !== pin) await callOffReversePin(account);
}

/** For a sign-in that finds another PIN than the one by which the phone went until then. */
export async function forgetFormerErasures(account: string): Promise<void> {
  spareBackup(account);
  await callOffReversePin(account);
}
