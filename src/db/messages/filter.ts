import type { SqlParam } from "@/device";
import { EChatIdInitial } from "@/wire/chatId";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { type Trait, typesWith } from "@/wire/messageTypes";
import { normaliseNumber } from "@/wire/numbers";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { FLEETING, UNSENT } from "../schema/tables/messageIndexes";

/** A condition on `messages` with the values it binds. A plain text is one that binds none. */
export interface Filter {
  sql: string;
  params: readonly SqlParam[];
}

export const shownInChatFilter = "(showLogInChat IS NULL OR showLogInChat = 0)";
export const HAS_CONTENT = "content <> ''";
export const MINE = "isMine = 1";
export const IN_GROUP = "conversationId NOT GLOB 'chat_room*'";
/** Neither deleted for everyone nor run out. Only such a row may be given content. */
export const ALIVE = "isMsgDeleted IS NOT 1 AND isBubbleTimerFinished IS NOT 1";

/** What no key has opened yet is still to come. */
export const READABLE = "isDecryptionFailed IS NOT 1";

/** For a statement that names what somebody wrote or chose: no backup may keep that of a message that disappears. */
export const ifFleeting = (stored: Pick<MessageRecord, "messageType" | "isViewOnce">) =>
  (stored.messageType === EMsgSendTypes.bubble || stored.isViewOnce) && FLEETING;

export function where(sql: string, ...params: SqlParam[]): Filter {
  return { sql, params };
}

export function and(...parts: (Filter | string | false | undefined)[]): Filter {
  const filters = parts.flatMap((part) =>
    part ? [typeof part === "string" ? where(part) : part] : [],
  );
  return {
    sql: filters.map(({ sql }) => sql).join(" AND "),
    params: filters.flatMap(({ params }) => params),
  };
}

export function ofAccount(account: string): Filter {
  return where("isMessageFor = ?", account);
}

export function inChat(account: string, chatId: string): Filter {
  return where("isMessageFor = ? AND conversationId = ?", account, chatId);
}

export function isWithout(chat: Filter, ...kinds: string[]): Filter {
  const { sql, params } = and(chat, ...kinds);
  return where(`NOT EXISTS (SELECT 1 FROM messages WHERE ${sql})`, ...params);
}

/** No condition without an author; the empty text stands for a notice that nobody wrote. */
export function byAuthor(author: string | undefined): Filter | undefined {
  return author === undefined ? undefined : where("ifnull(user, '') = ?", normaliseNumber(author));
}

export function byKey(account: string, { conversationId, created, user }: MessageKey): Filter {
  return and(inChat(account, conversationId), where("created = ?", created), byAuthor(user));
}

/** Own messages that the server hasn't taken. */
export function waitingToBeSent(account: string): Filter {
  return and(WAITS, where("user = ?", account));
}

export const aboutToBeSent = (account: string): Filter =>
  and(ABOUT_TO_LEAVE, where("user = ?", account));

/** Binds the list as one value, so that no length runs into the engine's limit on parameters. */
export function oneOf(expression: string, values: readonly (string | number)[]): Filter {
  return where(`${expression} IN (SELECT value FROM json_each(?))`, JSON.stringify(values));
}

export function noneOf(expression: string, values: readonly (string | number)[]): Filter {
  const { sql, params } = oneOf(expression, values);
  return { sql: `NOT ${sql}`, params };
}

/** For constants only: they become statement text. */
export function typeIn(types: readonly string[]): string {
  return `type IN (${types.map((type) => `'${type}'`).join(", ")})`;
}

/** Rows whose type has any of the traits. */
export function typeHas(...traits: [Trait, ...Trait[]]): string {
  return typeIn(typesWith(...traits));
}

export const CALL = typeHas("call");

/** The rows by which the chat list tells of reactions to own messages. */
export const REACTION = typeIn([EMsgTypes.reaction]);
/** What such a row's reaction is to. */
export const REACTED_TO = "iif(json_valid(metaData), metaData ->> 'reactedMessageId', NULL)";

/** `createChatID` for two columns. */
export const chatIdOf = (one: string, other: string) =>
  `'${EChatIdInitial.singleChatPrefix}' || min(${one}, ${other}) || '_' || max(${one}, ${other})`;

/** A note to self that isn't a file. It never counts as sent: its copy waits in the socket's queue. */
export const WRITTEN_NOTE = `(conversationId = ${chatIdOf("isMessageFor", "isMessageFor")}
  AND NOT ${typeHas("uploaded")})`;

/** Of a message by the account: the server hasn't taken it. */
export const WAITS = `${UNSENT} AND isDeleted IS NOT 1 AND ${HAS_CONTENT} AND NOT ${WRITTEN_NOTE}`;

/** Of those, what still leaves by itself: the server hasn't refused it. */
export const ABOUT_TO_LEAVE = `${WAITS} AND isMessageDelivered IS NOT 0`;
