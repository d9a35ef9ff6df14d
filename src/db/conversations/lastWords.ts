/**
 * What was said last in the chats on top of the list, so that a start draws their rows with it. The entries in the
 * preferences hold no words.
 */
import { isAppLocked, onConcealingBegun } from "@/core/appLock";
import { onAnyChatChange } from "@/core/chats/chatChanges";
import { onAccountLeft } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { allOf } from "@/core/events";
import { device } from "@/device";
import { EMsgTypes } from "@/wire/enums";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { createAccountMemory, currentAccount } from "../engine/account";
import { readRows } from "../engine/execute";
import { getLastMessageForChatInPreferences } from "./entries";

/** The message says something, and this is only its entry. */
export const lacksWords = ({ type, content }: MessageRecord) =>
  !content && (type === EMsgTypes.text || type === EMsgTypes.acceptedCall);

const READ = `SELECT m.* FROM json_each(?) AS wanted
  CROSS JOIN messages AS m INDEXED BY messages_byKey ON m.isMessageFor = ?
    AND m.conversationId = wanted.value ->> 'chatId' AND m.created = wanted.value ->> 'created'
    AND ifnull(m.user, '') = wanted.value ->> 'user'`;

async function readLast(account: string, chatIds: readonly string[]) {
  await device.settings.whenComplete();
  const wanted = chatIds.flatMap((chatId) => {
    const entry = getLastMessageForChatInPreferences(chatId, account);
    return entry && lacksWords(entry) ? [{ chatId, created: entry.created, user: entry.user }] : [];
  });
  const rows = await readRows(READ, [JSON.stringify(wanted), account]);
  return rows.map(messageFrom);
}

/** By their chats. */
const memory = createAccountMemory(() => new Map<string, MessageRecord>());
let stop = () => {};

/** They are at hand until one of the chats changes. Behind a lock, where no row may be drawn yet, they are read anew. */
export async function readLastWords(account: string, chatIds: readonly string[]): Promise<void> {
  function forget(): void {
    stop();
    memory.forget(account);
  }
  async function renew(): Promise<void> {
    forget();
    if (isAppLocked()) await readLastWords(account, chatIds);
  }
  stop();
  const messages = memory.of(account);
  stop = allOf(
    onAnyChatChange(renew, { parts: ["messages", "preview"] }),
    // Nobody hears of changes from then on.
    onConcealingBegun(forget),
    onAccountLeft(forget),
  );
  const read = await tolerate("Reading the last words", readLast(account, chatIds), []);
  // After a change they are written where nobody looks any more.
  for (const message of read) messages.set(message.conversationId, message);
}

/** The message for which an entry stands, if its words are at hand. */
export function withWords(entry: MessageRecord): MessageRecord {
  const message = memory.of(currentAccount()).get(entry.conversationId);
  const isSame = message?.created === entry.created && message.user === entry.user;
  return message && isSame && lacksWords(entry) ? message : entry;
}
