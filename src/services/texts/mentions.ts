import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { isOneToOne } from "@/wire/chatId";
import { formatNumber } from "@/wire/numbers";
import type { MessageRecord } from "@/wire/records/message";

/** A text reads: piece 0, name 0, piece 1, name 1, and so on. */
export interface Mentions {
  contentWithoutNames: string[];
  userNames: string[];
}

const MENTION = /@\{(\d{9})\}/;

const isInGroup = ({ conversationId }: MessageRecord) => !isOneToOne(conversationId);

async function nameOf(userNumber: string): Promise<string | null | undefined> {
  if (userNumber === currentUserNumber()) return corvelService.get().userName;
  try {
    const member = await getFriendFromNativeSettings(userNumber);
    return member?.isInMyContacts && member.imHisFriend ? member.userName : member?.userAlias;
  } catch (error) {
    logFailure("Naming a mentioned member", error);
    return undefined;
  }
}

export function mentionedNumbers(content: string): string[] {
  return content.split(MENTION).filter((_, at) => at % 2 === 1);
}

/** `undefined` for a message without mentions. Whoever can't be named shows as their number. */
export async function resolveMentions(message: MessageRecord): Promise<Mentions | undefined> {
  if (!isInGroup(message) || !message.metaData.isMentioned) return undefined;
  const parts = message.content.split(MENTION);
  const numbers = mentionedNumbers(message.content);
  return {
    contentWithoutNames: parts.filter((_, at) => at % 2 === 0),
    userNames: await Promise.all(
      numbers.map(async (number) => `@${(await nameOf(number)) || formatNumber(number)}`),
    ),
  };
}

/** The message's text as a person reads it. */
export async function filterMentionDataFromTextContent(message: MessageRecord): Promise<string> {
  const stored = isInGroup(message) ? await dbService.getMessagebyCreated(message) : null;
  const mentions = await resolveMentions(stored ?? message);
  if (!mentions) return message.content;
  const { contentWithoutNames, userNames } = mentions;
  return contentWithoutNames.map((piece, at) => piece + (userNames[at] ?? "")).join("");
}
