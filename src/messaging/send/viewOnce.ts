/*
 * Finds the chats that can't take a view-once message, by the app version of the friend in each.
 * The version is first asked of the server, then read from the database, so the stored one decides
 * when the answer is late. A chat id that yields no friend's number counts as supported.
 */
import { withDeadline } from "@/core/async/deadline";
import { tolerate } from "@/core/debugLog";
import { getOtherUserNumberFromChatId } from "@/core/helpers/people";
import { dbService } from "@/db";
import { isVersionAtLeast } from "@/wire/version";
import { getFreindFromServerAndUpdateToDB } from "../friends/lookup";

const VIEW_ONCE_SINCE = "6.2.7";
const LOOKUP_DEADLINE_MS = 5000;

export function isViewOnceSupportedByAppVersion(version: string | null | undefined): boolean {
  return isVersionAtLeast(version, VIEW_ONCE_SINCE);
}

/** The stored one when the server doesn't answer in time. */
async function getRecipientAppVersion(userNumber: string): Promise<string | undefined> {
  const lookup = getFreindFromServerAndUpdateToDB(userNumber, true);
  const answer = withDeadline(lookup, LOOKUP_DEADLINE_MS, "The lookup");
  await tolerate("Asking for a friend's app version", answer);
  return (await dbService.getFriendByNumber(userNumber))?.appVersion;
}

async function supportsViewOnce(chatId: string): Promise<boolean> {
  const friend = getOtherUserNumberFromChatId(chatId);
  return !friend || isViewOnceSupportedByAppVersion(await getRecipientAppVersion(friend));
}

/** Groups and the note to self are never among them. */
export async function getViewOnceUnsupportedChats(chatIds: readonly string[]): Promise<string[]> {
  // The lookups run together, and their results keep the order of the ids, so the filter matches
  // them by place.
  const supported = await Promise.all(chatIds.map(supportsViewOnce));
  return chatIds.filter((_, place) => !supported[place]);
}

/**
 * Empty ids don't count as chats. One chat that can't gives 1 < 1 and an empty list 0 < 0, both
 * false.
 */
export async function canAnyChatReceiveViewOnce(chatIds: readonly string[]): Promise<boolean> {
  return (await getViewOnceUnsupportedChats(chatIds)).length < chatIds.filter(Boolean).length;
}
