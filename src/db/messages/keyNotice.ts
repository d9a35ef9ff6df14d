/**
 * The notice that a friend's key has changed. Each phone writes its own, as it takes the new key. With a key of the account
 * as its content, it says that messages for an earlier one couldn't be read.
 */
import { getUniqueMessageTime } from "@/core/time/clock";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { addMessage } from "./add";
import { type Filter, inChat, where } from "./filter";
import { jsonColumn } from "./rows";

interface KeyNotice {
  chatId: string;
  account: string;
  /** Where in the chat it stands, if not at its end. */
  time?: string;
  /** Tells the notice of one key from that of the next. */
  metaData?: Record<string, unknown>;
  unless?: Filter[];
}

const IS_OF_FRIEND = `type = '${EMsgTypes.keyChanged}' AND content = ''`;

async function store(
  { chatId, account, time, metaData }: KeyNotice,
  content: string,
  reasons: readonly Filter[],
): Promise<boolean> {
  const created = String(getUniqueMessageTime());
  const notice = {
    conversationId: chatId,
    created,
    time: time ?? created,
    type: EMsgTypes.keyChanged,
    content,
    metaData,
    isMine: true,
    isMsgSent: true,
  };
  const result = await addMessage(notice, {
    account,
    unless: {
      sql: `(${reasons.map((reason) => reason.sql).join(" OR ")})`,
      params: reasons.flatMap((reason) => reason.params),
    },
  });
  return result === "stored";
}

/** Runs its statement before its first wait, so that it can join a commit. */
export async function addNotice(notice: KeyNotice): Promise<boolean> {
  const { sql, params } = inChat(notice.account, notice.chatId);
  const isNewest = where(
    `(SELECT ${IS_OF_FRIEND} FROM messages WHERE ${sql} ORDER BY created DESC LIMIT 1) IS 1`,
    ...params,
  );
  return store(notice, "", [isNewest, ...(notice.unless ?? [])]);
}

/** In the place of the first such message, once for each key that the account has had. */
export function noticeUnread(
  notice: Required<Pick<KeyNotice, "chatId" | "account" | "time">>,
  ownKey: string,
): Promise<boolean> {
  const chat = inChat(notice.account, notice.chatId);
  const isTold = where(
    `EXISTS (SELECT 1 FROM messages WHERE ${chat.sql} AND type = '${EMsgTypes.keyChanged}' AND content = ?)`,
    ...[...chat.params, ownKey],
  );
  return store(notice, ownKey, [isTold]);
}

/**
 * Adds the notice in the commit that gives a friend this key, right before it does. Nothing is
 * added for his first key, for a key that he has already, without a chat, or if a restored notice
 * speaks of this key.
 */
export function noticeKeyOf(
  { userNumber, publicKey }: { userNumber: string; publicKey: string },
  account: string,
): Promise<boolean> {
  const chatId = createChatID(account, userNumber);
  const metaData = { publicKey };
  const chat = inChat(account, chatId);
  const hasNoOther = where(
    `NOT EXISTS (SELECT 1 FROM friends
       WHERE friendOf = ? AND userNumber = ? AND publicKey NOT IN ('', ?))`,
    ...[account, userNumber, publicKey],
  );
  const hasNoChat = where(
    "NOT EXISTS (SELECT 1 FROM conversations WHERE isChatFor = ? AND chatId = ?)",
    ...[account, chatId],
  );
  const isTold = where(
    `(SELECT metaData FROM messages WHERE ${chat.sql} AND ${IS_OF_FRIEND}
       ORDER BY created DESC LIMIT 1) IS ?`,
    ...[...chat.params, jsonColumn(metaData)],
  );
  return addNotice({ chatId, account, metaData, unless: [hasNoOther, hasNoChat, isTold] });
}
