/** Deletes the notices of calls, or hides them in their chats. */
import { tolerate } from "@/core/debugLog";
import type { MessageKey } from "@/wire/records/message";
import { currentAccount } from "../../engine/account";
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
import { setStatement } from "../rows";
import { changeRows, createdsOf, shred } from "./remove";

export async function deleteCallLogMsgFromChat(key: MessageKey): Promise<void> {
  await shred(and(byKey(currentAccount(), key), CALL));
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

/** Hides a chat's calls and deletes its notices and tombstones. */
export async function clearClutterMessagesWithConversationId(chatId: string): Promise<void> {
  const chat = inChat(currentAccount(), chatId);
  await tolerate("Hiding a chat's calls", hideCalls(chat));
  await shred(
    and(chat, `(${typeHas("clutter")} OR (${typeHas("clutterOnceErased")} AND ${TOMBSTONE}))`),
  );
}
