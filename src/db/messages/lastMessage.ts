import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { EMsgTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { type MessageKey, type MessageRecord, messageFrom } from "@/wire/records/message";
import { cachedConversation } from "../conversations/cache";
import {
  getLastMessageForChatInPreferences,
  type LastMessage,
  removeLastMessageForChatInPreferences,
  setLastMessageForChatInPreferences,
} from "../conversations/entries";
import { getConversationsCountbyId } from "../conversations/unread";
import { updateConversationUpdated } from "../conversations/write";
import { currentAccount } from "../engine/account";
import { readRow } from "../engine/execute";
import { ALIVE, and, byKey, shownInChatFilter, typeHas } from "./filter";

async function readLastMessage(chatId: string, account: string): Promise<MessageRecord | null> {
  const row = await readRow(
    `SELECT * FROM messages
     WHERE isMessageFor = ? AND conversationId = ?
       AND ${typeHas("previewed")} AND ${shownInChatFilter}
     ORDER BY time DESC LIMIT 1`,
    [account, chatId],
  );
  return row && messageFrom(row);
}

/** Of the messages that the chat list can show as a preview, the one that stands last in the chat. */
export function getLastMessageOfConversation(
  chatId: string,
  account = currentAccount(),
): Promise<MessageRecord | null> {
  return tolerate("Reading a chat's last message", readLastMessage(chatId, account), null);
}

/** What somebody was making of a message's words goes with them. */
async function forgetLostEdit(chatId: string, account: string): Promise<void> {
  const edit = prefs.edit.of(chatId, account);
  const { edits: created } = edit.get();
  if (typeof created !== "string") return;
  const { sql, params } = and(byKey(account, { conversationId: chatId, created }), ALIVE);
  if (!(await readRow(`SELECT id FROM messages WHERE ${sql}`, params))) edit.erase();
}

/**
 * The time of a message that the chat still has, or null. For a reaction, also what it is to has to be there, which is an
 * own message.
 */
async function findTime(shown: MessageRecord, account: string): Promise<string | null> {
  const { conversationId, type, metaData } = shown;
  const keys: MessageKey[] = [shown];
  if (type === EMsgTypes.reaction) {
    keys.push({ conversationId, created: textFrom(metaData.reactedMessageId), user: account });
  }
  const found = keys.map((key) => {
    const { sql, params } = and(byKey(account, key), ALIVE, shownInChatFilter);
    return readRow<{ time: string }>(`SELECT time FROM messages WHERE ${sql}`, params);
  });
  const rows = await Promise.all(found);
  return rows.includes(null) ? null : (rows[0]?.time ?? null);
}

/**
 * A sticker, or a reaction, is the preview from when it comes until something comes after it. A message that has only
 * been given another time isn't later than itself.
 */
async function findLater(
  shown: LastMessage | null,
  last: MessageRecord | null,
  account: string,
): Promise<LastMessage | null> {
  const isLater = ({ time }: Pick<MessageRecord, "time">) => Number(time) > Number(last?.time ?? 0);
  if (!shown || shown.created === last?.created || !isLater(shown)) return null;
  const time = await findTime(shown, account);
  return time !== null && isLater({ time }) ? { ...shown, time } : null;
}

async function refreshPreview(chatId: string, account: string): Promise<void> {
  const stored = await readLastMessage(chatId, account);
  const shown = getLastMessageForChatInPreferences(chatId, account);
  const later = await findLater(shown, stored, account);
  if (later && later.time === shown?.time) return;

  const last = later ?? stored;
  if (last) setLastMessageForChatInPreferences(chatId, last, account);
  else removeLastMessageForChatInPreferences(chatId, account);
  if (last && last.created === shown?.created && last.time === shown.time) return;

  const time = last?.time || cachedConversation(chatId, account)?.created;
  if (time) await updateConversationUpdated(chatId, time, account);
}

/** After messages were removed: the chat's preview, its place in the list and its edit follow what is left. */
export async function setLastMessageOnMessageDelete(
  chatId: string,
  account = currentAccount(),
): Promise<void> {
  if (!chatId) return;
  await tolerate("Forgetting an edit", forgetLostEdit(chatId, account));
  await tolerate("Renewing a preview", refreshPreview(chatId, account));
}

/** After many were removed: the previews and counts of the accounts that had them follow. */
export async function forgetMessages(
  removed: readonly Pick<MessageRecord, "isMessageFor" | "conversationId">[],
): Promise<void> {
  for (const account of new Set(removed.map(({ isMessageFor }) => isMessageFor))) {
    const own = removed.filter(({ isMessageFor }) => isMessageFor === account);
    for (const chatId of new Set(own.map(({ conversationId }) => conversationId))) {
      await setLastMessageOnMessageDelete(chatId, account);
      await getConversationsCountbyId(chatId, account);
    }
  }
}
