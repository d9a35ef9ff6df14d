import { tolerate } from "@/core/debugLog";
import type { SqlRow } from "@/device";
import { normaliseNumber, padNumber } from "@/wire/numbers";
import { messageFrom } from "@/wire/records/message";
import { insertRow } from "../engine/execute";
import { wasErasedForGood } from "../messages/delete/markers";

// Rows of a backup are in stored form already and keep the account they name. Only their row
// numbers are given anew, and a row that is stored stays as it is, so a restore can be run again.

const KEEP_STORED = { onConflict: "ignore" } as const;

/** What was erased here stays away. A failure rejects, which stops the restore. */
export async function addBackupMessage(row: SqlRow): Promise<void> {
  const user = row.user ? normaliseNumber(String(row.user)) : null;
  const message = messageFrom({ ...row, user });
  const unless = wasErasedForGood(message, message.isMessageFor);
  await insertRow("messages", { ...row, id: undefined, user }, { ...KEEP_STORED, unless });
}

function passOverFailure(insert: Promise<unknown>): Promise<boolean> {
  const inserted = insert.then(() => true);
  return tolerate("Restoring a row", inserted, false);
}

/** False for a row that could not be stored; the restore goes on without it. */
export function addBackupConversation(row: SqlRow): Promise<boolean> {
  return passOverFailure(insertRow("conversations", { ...row, id: undefined }, KEEP_STORED));
}

/** False for a row that could not be stored; the restore goes on without it. */
export function addBackupFriend(row: SqlRow): Promise<boolean> {
  const userNumber = row.userNumber ? padNumber(String(row.userNumber)) : null;
  return passOverFailure(
    insertRow("friends", { ...row, friendId: undefined, userNumber }, KEEP_STORED),
  );
}
