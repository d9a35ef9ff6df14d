/** What the chat list needs at once while it draws, kept for each chat in the preferences. */

import { delay } from "@/core/async/deadline";
import { prefs } from "@/core/prefs";
import { storedPrefs } from "@/core/prefs/owners";
import { isMemberOf } from "@/wire/enumeration";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import {
  type ChatDetails,
  type ConversationInput,
  toChatDetails,
} from "@/wire/records/conversation";
import { ERASED_TEXTS, type MessageRecord, messageFrom } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { noteChatChange } from "../engine/announcing";

/**
 * A preview is handed in as a part of this, cut down by `previewOf`, and read back whole, since
 * `messageFrom` fills in what was left out.
 */
export interface LastMessage extends MessageRecord {
  /** A group event put into words. */
  outerMessage?: string;
}

/** As text, since some defaults are lists. */
const defaultsOf = (empty: object) =>
  new Map(Object.entries(empty).map(([name, value]) => [name, JSON.stringify(value)]));
/**
 * Made by the same functions that the getters use, so a field left out on writing comes back with
 * the value it was compared with. Changing a default there therefore also changes how the stored
 * entries read.
 */
const DEFAULTS = { chat: defaultsOf(toChatDetails({})), message: defaultsOf(messageFrom({})) };

/** A start waits for the entries of all chats, so they hold nothing that is read the same without them. */
const storedForm = (record: object, defaults: ReadonlyMap<string, string>): object =>
  Object.fromEntries(
    Object.entries(record).filter(([name, value]) => JSON.stringify(value) !== defaults.get(name)),
  );

/**
 * Entries handled between two pauses. The pauses fall at index 0, 100, 200 and so on, for either
 * kind.
 */
const CHANGED_AT_ONCE = 100;

/** Earlier releases kept the whole records. */
export async function shortenEntries(): Promise<void> {
  if (prefs.CHATS_KEPT_SHORT.get()) return;
  const kinds = [
    { name: "chatDetails", defaults: DEFAULTS.chat },
    { name: "lastMessage", defaults: DEFAULTS.message },
  ] as const;
  for (const { name, defaults } of kinds) {
    for (const [index, { chat = "", account = "" }] of storedPrefs.claimsOf(name).entries()) {
      // There may be thousands, and somebody may be typing a PIN.
      if (index % CHANGED_AT_ONCE === 0) await delay(0);
      const entry = prefs[name].of(chat, account);
      // Read after the pause and written back without another wait, so a change made during the
      // pause isn't overwritten with an old copy.
      const record = entry.get();
      if (record) entry.set(storedForm(record, defaults));
    }
  }
  // Set only after both kinds are through. A run that was cut short starts over, which does no
  // harm, since a short entry stays as it is.
  prefs.CHATS_KEPT_SHORT.set(true);
}

export function setChatDetailsInPrefrences(
  record: ConversationInput,
  account = currentAccount(),
): void {
  // The entry is filed under the id in the record, so the caller must pass one that names its
  // chat.
  const details = toChatDetails(record);
  prefs.chatDetails.of(details.chatId, account).set(storedForm(details, DEFAULTS.chat));
}

export function getChatDetailsInPrefrences(
  chatId: string,
  account = currentAccount(),
): ChatDetails | null {
  const entry = prefs.chatDetails.of(chatId, account).get();
  // Null means that there is no entry. A chat with nothing but defaults has an empty entry, which
  // still gives full details.
  return entry && toChatDetails(entry);
}

export function removeChatDetailsInPrefrences(chatId: string, account = currentAccount()): void {
  prefs.chatDetails.of(chatId, account).remove();
}

/** The entry outlives a delete for everyone, so it holds no key and nothing that somebody wrote. */
function previewOf(message: Partial<LastMessage>): Partial<LastMessage> {
  const { type = "", content, metaData } = message;
  const bare: Partial<LastMessage> = { ...message, type };
  // Texts and metadata go first for every type, and only what is harmless to the list is put back
  // below.
  for (const name of [...ERASED_TEXTS, "metaData", "imageMetaData"] as const) delete bare[name];
  const isGroupEvent = isMemberOf(EGroupTypes, type) && !hasTrait(type, "groupEnvelope");
  const isNotice = isGroupEvent || hasTrait(type, "call") || type === EMsgTypes.reaction;
  // A reaction with the content "words" keeps it, while a plain text ends up without.
  if (isNotice) return { ...bare, content, metaData };

  const { viewOnce = false, viewOnceViewed = false, deletedBy } = metaData ?? {};
  // Without metadata both flags are false, and `deletedBy` is written only if it has a value.
  return { ...bare, metaData: { viewOnce, viewOnceViewed, ...(deletedBy && { deletedBy }) } };
}

export function setLastMessageForChatInPreferences(
  chatId: string,
  message: Partial<LastMessage>,
  account = currentAccount(),
): void {
  // Such a message leaves the earlier preview in place.
  if (hasTrait(message.type ?? "", "setting")) return;
  const stored = prefs.lastMessage.of(chatId, account);
  const preview = storedForm(previewOf(message), DEFAULTS.message);
  // Compares the shortened forms, so storing the same preview again neither writes nor announces
  // anything.
  if (JSON.stringify(stored.get()) === JSON.stringify(preview)) return;
  stored.set(preview);
  noteChatChange({ account, chatId, part: "preview" });
}

export function getLastMessageForChatInPreferences(
  chatId: string,
  account = currentAccount(),
): LastMessage | null {
  const entry = prefs.lastMessage.of(chatId, account).get();
  if (!entry) return null;
  const message: LastMessage = messageFrom(entry);
  // Copied separately and only if it is text, since `messageFrom` returns a plain message record.
  if (typeof entry.outerMessage === "string") message.outerMessage = entry.outerMessage;
  return message;
}

export function removeLastMessageForChatInPreferences(
  chatId: string,
  account = currentAccount(),
): void {
  const stored = prefs.lastMessage.of(chatId, account);
  // Without an entry nothing changes for the list, so nothing is announced.
  if (!stored.isStored()) return;
  stored.remove();
  noteChatChange({ account, chatId, part: "preview" });
}

export function setChatCountInPreferences(
  chatId: string,
  count: number,
  account = currentAccount(),
): void {
  // Zero is kept as no entry at all, and the getter then gives the preference's default.
  if (count === 0) removeChatCountInPreferences(chatId, account);
  else prefs.unreadCount.of(chatId, account).set(count);
}

export function getChatCountInPreferences(chatId: string, account = currentAccount()): number {
  return prefs.unreadCount.of(chatId, account).get();
}

export function removeChatCountInPreferences(chatId: string, account = currentAccount()): void {
  prefs.unreadCount.of(chatId, account).remove();
}
