import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import type { MentionNames } from "@/db/messages/search";
import { authorNameOf } from "@/messaging/chats/lines";
import { checkFriendAndSave } from "@/messaging/friends/lookup";
import { isOneToOne } from "@/wire/chatId";
import { formatNumber } from "@/wire/numbers";
import { usersOf } from "@/wire/records/conversation";
import type { MessageRecord } from "@/wire/records/message";

/** A text reads: piece 0, name 0, piece 1, name 1, and so on. */
export interface Mentions {
  contentWithoutNames: string[];
  userNames: string[];
}

const MENTION = /@\{(\d{9})\}/;
/** More than the longest text can hold. Each is a button, and thousands would hold up the chat. */
const MOST_MENTIONS = 1000;

const isInGroup = ({ conversationId }: MessageRecord) => !isOneToOne(conversationId);

function nameOf(userNumber: string): string | null | undefined {
  if (userNumber === currentUserNumber()) return corvelService.get().userName;
  const member = dbService.getFriendInPreferences(userNumber);
  return member && authorNameOf(member);
}

export function mentionedNumbers(content: string): string[] {
  return content.split(MENTION).filter((_, at) => at % 2 === 1);
}

/** For the search, which reads a text as it is shown. */
export async function mentionNames(): Promise<MentionNames> {
  const friends = await dbService.getAllFriendsNumbers();
  const numbers = [currentUserNumber(), ...friends.map(({ userNumber }) => userNumber)];
  return Object.fromEntries(numbers.map((number) => [number, nameOf(number) || undefined]));
}

/** For a text that leaves the phone: never a name that somebody was saved under. */
function publicNameOf(userNumber: string): string | null | undefined {
  if (userNumber === currentUserNumber()) return nameOf(userNumber);
  return dbService.getFriendInPreferences(userNumber)?.userAlias;
}

/** `undefined` for a message without mentions. Whoever this phone can't name shows as their number. */
export function mentionsIn(message: MessageRecord, naming = nameOf): Mentions | undefined {
  if (!isInGroup(message) || !message.metaData.isMentioned) return undefined;
  const numbers = mentionedNumbers(message.content);
  if (numbers.length > MOST_MENTIONS) return undefined;
  return {
    contentWithoutNames: message.content.split(MENTION).filter((_, at) => at % 2 === 0),
    userNames: numbers.map((number) => `@${naming(number) || formatNumber(number)}`),
  };
}

/**
 * Only whoever is in the group, or was, is asked for. A text may be full of numbers that nobody has, and
 * the server locks out whoever looks for many of those.
 */
async function meetMentioned({ conversationId, content }: MessageRecord): Promise<void> {
  const strangers = new Set(mentionedNumbers(content).filter((number) => !nameOf(number)));
  if (strangers.size === 0) return;
  const group = await dbService.getConversationsbyId(conversationId);
  const members = group ? usersOf(group).filter((member) => strangers.has(member)) : [];
  const meeting = members.map((member) =>
    tolerate("Naming a mentioned member", checkFriendAndSave(member)),
  );
  await Promise.all(meeting);
}

/** The message's mentions, once the server has been asked for members who are new to this phone. */
export async function resolveMentions(
  message: MessageRecord,
  naming = nameOf,
): Promise<Mentions | undefined> {
  if (mentionsIn(message)) await meetMentioned(message);
  return mentionsIn(message, naming);
}

/** The message's text as a person reads it, with the names that this phone knows. */
export function wordsWithNames(message: MessageRecord, mentions = mentionsIn(message)): string {
  if (!mentions) return message.content;
  const { contentWithoutNames, userNames } = mentions;
  return contentWithoutNames.map((piece, at) => piece + (userNames[at] ?? "")).join("");
}

/** The same, once members who are new to this phone have been asked for. */
export async function textWithNames(message: MessageRecord, naming = nameOf): Promise<string> {
  return wordsWithNames(message, await resolveMentions(message, naming));
}

/** The text with names, read from the stored message: an edit may have brought it mentions since. */
export async function filterMentionDataFromTextContent(
  message: MessageRecord,
  { forOthers = false } = {},
): Promise<string> {
  const stored = isInGroup(message) ? await dbService.getMessagebyCreated(message) : null;
  const current = stored?.metaData.isMentioned ? stored : message;
  return textWithNames(current, forOthers ? publicNameOf : nameOf);
}
