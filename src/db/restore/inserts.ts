import { logFailure } from "@/core/debugLog";
import { isDiskFull } from "@/device/errors";
import { normaliseNumber, padNumber } from "@/wire/numbers";
import { messageFrom } from "@/wire/records/message";
import { insertRow } from "../engine/execute";
import type { Values } from "../engine/statements";
import { ALL_CHATS } from "../messages/delete/erasures";
import { wasErasedForGood } from "../messages/delete/markers";
import { where } from "../messages/filter";

// Rows of a backup are in stored form already and keep the account they name. Only their row
// numbers are given anew, and a row that is stored stays as it is, so a restore can be run again.

const KEEP_STORED = { onConflict: "ignore" } as const;

/** What was erased here stays away. A failure rejects, which stops the restore. */
export async function addBackupMessage(row: Values<"messages">): Promise<void> {
  const user = row.user ? normaliseNumber(String(row.user)) : null;
  const message = messageFrom({ ...row, user });
  const unless = wasErasedForGood(message, message.isMessageFor);
  await insertRow("messages", { ...row, id: undefined, user }, { ...KEEP_STORED, unless });
}

/**
 * A row that can't be stored is passed over. But a full disk refuses all the others too, and a
 * restore without them would pass for a whole one.
 */
async function passOverFailure(insert: Promise<unknown>): Promise<boolean> {
  try {
    await insert;
    return true;
  } catch (error) {
    if (isDiskFull(error)) throw error;
    logFailure("Restoring a row", error);
    return false;
  }
}

/**
 * Call it after the messages: a chat that was erased here comes only with a message that has come
 * back. False for a row that could not be stored; the restore goes on without it.
 */
export function addBackupConversation(row: Values<"conversations">): Promise<boolean> {
  const chat = [String(row.isChatFor), String(row.chatId)];
  const unless = where(
    `(EXISTS (SELECT 1 FROM erasures WHERE erasedFor = ? AND chatId IN (?, ?))
     AND NOT EXISTS (SELECT 1 FROM messages WHERE isMessageFor = ? AND conversationId = ?))`,
    ...[...chat, ALL_CHATS, ...chat],
  );
  const chatRow = { ...row, id: undefined };
  return passOverFailure(insertRow("conversations", chatRow, { ...KEEP_STORED, unless }));
}

/** False for a row that could not be stored; the restore goes on without it. */
export function addBackupFriend(row: Values<"friends">): Promise<boolean> {
  const userNumber = row.userNumber ? padNumber(String(row.userNumber)) : null;
  return passOverFailure(
    insertRow("friends", { ...row, friendId: undefined, userNumber }, KEEP_STORED),
  );
}
