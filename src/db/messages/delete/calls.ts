/** Deletes the notices of calls, or hides them in their chats. */
import { tolerate } from "@/core/debugLog";
import { EMsgTypes } from "@/wire/enums";
import type { MessageKey } from "@/wire/records/message";
import { currentAccount } from "../../engine/account";
import { readRow } from "../../engine/execute";
import { TOMBSTONE } from "../../schema/tables/messageIndexes";
import {
  and,
  byKey,
  CALL,
  type Filter,
  inChat,
  ofAccount,
  oneOf,
  shownInChatFilter,
  typeHas,
} from "../filter";
import { setLastMessageOnMessageDelete } from "../lastMessage";
import { setStatement } from "../rows";
import { changeRows, createdsOf, shred } from "./remove";

const MISSED = `isMine = 0 AND '${EMsgTypes.missedCall}' IN (type, messageType)`;
const MANY_CALLS = 4;

export async function deleteCallLogMsgFromChat(key: MessageKey): Promise<void> {
  await shred(and(byKey(currentAccount(), key), CALL));
}

/** Gives the ids of the deleted calls, for the account's other devices. */
export async function deleteAllLogMsgsForAllChats(selection?: string): Promise<string[]> {
  const account = currentAccount();
  const deleted = await shred(
    and(ofAccount(account), CALL, selection === "missed_calls" && MISSED),
  );

  const chatIds = new Set(deleted.map(({ conversationId }) => conversationId));
  for (const chatId of chatIds) {
    await setLastMessageOnMessageDelete(chatId, account);
  }
  return createdsOf(deleted);
}

async function hideCalls(among: Filter): Promise<string[]> {
  const shown = and(among, CALL, shownInChatFilter);
  // Hidden calls count as read, since nobody finds them in the chat.
  const hidden = { showLogInChat: true, renderTime: true };
  return createdsOf(await changeRows(shown, [setStatement(hidden, shown)]));
}

/** Takes calls out of their chats and leaves them in the call list. Gives the ids hidden now. */
export async function hideCallLogsInChat(
  chatId: string | null,
  createds: readonly string[] = [],
): Promise<string[]> {
  const account = currentAccount();
  const listed = createds.filter((created) => created !== "");
  if (!chatId && listed.length === 0) return [];
  const chats = chatId ? inChat(account, chatId) : ofAccount(account);
  return hideCalls(and(chats, listed.length > 0 && oneOf("created", listed)));
}

export function clearCallHistoryWithConversationId(chatId: string): Promise<string[]> {
  return hideCallLogsInChat(chatId);
}

/** Hides a chat's calls and deletes its notices and tombstones. */
export async function clearClutterMessagesWithConversationId(chatId: string): Promise<void> {
  const chat = inChat(currentAccount(), chatId);
  await tolerate("Hiding a chat's calls", hideCalls(chat));
  await shred(
    and(chat, `(${typeHas("clutter")} OR (${typeHas("clutterOnceErased")} AND ${TOMBSTONE}))`),
  );
}

interface CallCount {
  created: string;
  callLogsCoun: number;
}

/** The newest call of a chat and the number of its calls, once there are many. */
export async function getLogMessagesCount(chatId: string): Promise<CallCount | null> {
  const { sql, params } = and(inChat(currentAccount(), chatId), CALL);
  const calls = await readRow<CallCount>(
    `SELECT max(created) AS created, count(DISTINCT time) AS callLogsCoun FROM messages WHERE ${sql}`,
    params,
  );
  return calls && calls.callLogsCoun >= MANY_CALLS ? calls : null;
}
