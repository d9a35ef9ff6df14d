/** What a reverse PIN has yet to erase elsewhere, and mustn't any more. */
import { backupEngine } from "@/core/engines/backup";
import { isByFormerPin } from "@/core/heldForPin";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { REVERSE_PIN_EVENTS } from "@/transport";

async function untoldEvents(account: string) {
  const waiting = await dbService.getPendingSocketEvents(account);
  return waiting.filter(({ eventName }) => REVERSE_PIN_EVENTS.includes(eventName));
}

/**
 * For an account that has been on another phone since. If others were told only now, the account
 * would leave the groups and lose the chats that have gone on there.
 */
export async function forgetUntoldReversePin(account: string): Promise<void> {
  prefs.REVERSE_PIN_AT.of(account).remove();
  // The chats may have gone on there, and come back with that phone's backup.
  await dbService.reopenAll(account);
  for (const { id } of await untoldEvents(account)) {
    await dbService.deletePendingSocketEvent(id, account);
  }
}

/**
 * Call it before this phone goes by a PIN that was changed elsewhere. With a line, the server would have refused the
 * reverse of the former one, and nobody would have been told either.
 */
export async function forgetFormerReversePin(account: string): Promise<void> {
  const enteredAt = [
    prefs.REVERSE_PIN_AT.of(account).get(),
    ...(await untoldEvents(account)).map(({ dateAdded }) => dateAdded),
  ];
  if (!enteredAt.some(isByFormerPin)) return;
  await backupEngine.ask((backup) => backup.callOffPurge(account));
  await forgetUntoldReversePin(account);
}
