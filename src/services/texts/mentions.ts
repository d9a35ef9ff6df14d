import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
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

const isInGroup = ({ conversationId }: MessageRecord) => !isOneToOne(conversationId);

function nameOf(userNumber: string): string | null | undefined {
  if (userNumber === currentUserNumber()) return corvelService.get().userName;
  const member = dbService.getFriendInPreferences(userNumber);
  return member?.isInMyContacts && member.imHisFriend ? member.userName : member?.userAlias;
}

export function mentionedNumbers(content: string): string[] {
  return content.split(MENTION).filter((_, at) => at % 2 === 1);
}

/** `undefined` for a message without mentions. Whoever this phone can't name shows as their number. */
export function mentionsIn(message: MessageRecord): Mentions | undefined {
  if (!isInGroup(message) || !message.metaData.isMentioned) return undefined;
  return {
    contentWithoutNames: message.content.split(MENTION).filter((_, at) => at % 2 === 0),
    userNames: mentionedNumbers(message.content).map(
      (number) => `@${nameOf(number) || formatNumber(number)}`,
    ),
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
    checkFriendAndSave(member).catch((error: unknown) =>
      logFailure("Naming a mentioned member", error),
    ),
  );
  await Promise.all(meeting);
}

/** The same, once the server has been asked for members who are new to this phone. */
export async function resolveMentions(message: MessageRecord): Promise<Mentions | undefined> {
  if (mentionsIn(message)) await meetMentioned(message);
  return mentionsIn(message);
}

/** The message's text as a person reads it. */
export async function filterMentionDataFromTextContent(message: MessageRecord): Promise<string> {
  const stored = isInGroup(message) ? await dbService.getMessagebyCreated(message) : null;
  const mentions = await resolveMentions(stored ?? message);
  if (!mentions) return message.content;
  const { contentWithoutNames, userNames } = mentions;
  return contentWithoutNames.map((piece, at) => piece + (userNames[at] ?? "")).join("");
}
