/** A group's row on this phone, in step with the server's words about it. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { type Asked, askForNewest, createNewestWord } from "@/core/async/newestWord";
import { createKeyedQueue } from "@/core/async/serial";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { forgetPicture } from "@/core/media/mediaFiles";
import { navigationEmit, Screens } from "@/core/navigation";
import { sayNews } from "@/core/store";
import { type TextKey, translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { createFirstGroup, fetchPicture } from "@/messaging/chats/groups";
import { groupFieldsFrom } from "@/messaging/control/chats/initialMerge";
import { checkFriendAndSave, checkIfFriends } from "@/messaging/friends/lookup";
import { assertSignedIn } from "@/messaging/friends/store";
import { checkGroupPendingMessages } from "@/messaging/outbox/pending";
import { EGroupEvents } from "@/wire/enums";
import { type ConversationRecord, usersOf } from "@/wire/records/conversation";
import { groupDetailReplyShape } from "@/wire/socket/groups";
import { askAsMember } from "../askingAsMember";
import { forgetGroupKeys, settleGroupKey } from "../keys/groupKeys";
import { awaitsFirst, isAloneIn } from "../standing";
import { removeAdminOffer } from "./banners";
import { greetHeir, noteInheritance } from "./heirs";
import type { Fields } from "./lists";

const inTurn = createKeyedQueue();
/** What is known of each group, and since when. Every change of one passes through `storeGroupFields`. */
const words = createNewestWord();
const nameIn = (account: string, groupId: string) => `${account}:${groupId}`;

/** Whether the server listed the group when the connection began. It lists no group that has ended. */
export const isListedByServer = (groupId: string) =>
  (globalState.chatIdsFromServer ?? []).includes(groupId);

/**
 * The members who will report that an own message has reached them. Despite its name, `hideDS` is
 * off for a member who hides that. The server keeps the reports from people whom the member has
 * blocked.
 */
export const whoReports = (members: readonly string[], account: string): string[] =>
  members.filter((member) => {
    const friend = dbService.getFriendInPreferences(member, account);
    return member !== account && friend?.hideDS !== false && !friend?.isBlockedByFriend;
  });

/** Nobody waits any more for the reports of those who have gone. */
async function markDeliveredAmong(
  members: readonly string[],
  chatId: string,
  account: string,
): Promise<void> {
  const present = whoReports(members, account);
  const createds = await dbService.getPartlyDelivered(chatId, account);
  await dbService.markDeliveredToAll(chatId, createds, { present, at: getAccurateTime(), account });
}

/**
 * Whether the last admin has gone and left the group to this account. Somebody who accepts an
 * admin's offer has that admin beside him.
 */
function isInheriting(
  group: ConversationRecord,
  { admin }: ConversationRecord,
  account: string,
): boolean {
  const isOnlyAdmin = admin.length === 1 && admin[0] === account;
  return isOnlyAdmin && !group.admin.includes(account) && group.chatContainIDs.includes(account);
}

/** What follows when the group becomes `next`. */
function effectsOf(group: ConversationRecord, next: ConversationRecord, account: string) {
  // What waited goes to the first who joins. It is given up as its author leaves, or nobody is about to come any more.
  const hasAwaited = awaitsFirst(group, account) && !awaitsFirst(next, account);
  const isOffered = ({ invitedAdmins }: ConversationRecord) => invitedAdmins.includes(account);
  return {
    hasAwaited,
    isGivenUp: hasAwaited && isAloneIn(next, account),
    hasLost: group.chatContainIDs.some((member) => !next.chatContainIDs.includes(member)),
    isHeir: isInheriting(group, next, account),
    isNewPicture: next.imageUrl !== group.imageUrl,
    isOfferSettled: isOffered(group) && !isOffered(next),
  };
}

const FOR_ADMINS = ["admin", "inviteLink", "pendingRequests", "rejectedRequests"] as const;

/**
 * Only admins see the group's link, and who else asks to join. What they are told may come when the account is
 * no admin any more.
 */
function hiddenFrom(account: string, group: ConversationRecord, fields: Fields): Fields {
  const { admin, pendingRequests, rejectedRequests } = { ...group, ...fields };
  if (admin.includes(account) || !FOR_ADMINS.some((name) => name in fields)) return {};
  const own = (list: readonly string[]) => list.filter((number) => number === account);
  return {
    inviteLink: "",
    pendingRequests: own(pendingRequests),
    rejectedRequests: own(rejectedRequests),
  };
}

/**
 * Stores what has changed, with a new picture once it has been fetched. It writes before it waits. An offer to
 * become an admin goes from the chat once it is settled.
 */
export async function storeGroupFields(
  group: ConversationRecord,
  fields: Fields,
  account: string,
): Promise<void> {
  // Read now, since the store may change the record in place.
  const { chatId, thumbLocalUrl, groupName, imageUrl: previous } = group;
  const next = { ...group, ...fields };
  const effects = effectsOf(group, next, account);
  words.noteChange(nameIn(account, chatId));
  if (effects.isHeir) noteInheritance(chatId, groupName, account);
  // Fields that name the chat would bring back one that is just being deleted.
  const { chatId: _, ...news } = fields;
  // The copy of the old picture goes at once: a group without one has its picture fetched on each
  // connection, until that succeeds.
  const changes = {
    ...news,
    ...hiddenFrom(account, group, fields),
    ...(effects.isNewPicture && { thumbLocalUrl: "" }),
  };
  if (Object.keys(changes).length > 0) {
    // In one commit, or a try in between would send it to nobody.
    await dbService.inOneCommit(() =>
      Promise.all([
        effects.isGivenUp && dbService.refuseWaiting(chatId, account),
        dbService.updateConversationsbyId(chatId, changes, account),
      ]),
    );
  }
  if (effects.isOfferSettled) await removeAdminOffer(chatId, account);
  if (effects.hasLost) {
    const marking = markDeliveredAmong(next.chatContainIDs, chatId, account);
    inBackground("Marking what all have", marking);
  }
  if (account !== currentUserNumber()) return;
  if (effects.isHeir) greetHeir();
  if (effects.hasAwaited) inBackground("Sending what waits", checkGroupPendingMessages(chatId));
  emitLocalEvent(EListners.updateGroupinfoOnChatScreen);
  if (!effects.isNewPicture) return;
  await forgetPicture({ imageUrl: previous, thumbLocalUrl });
  if (next.imageUrl) fetchPicture(chatId, next.imageUrl);
}

/** Stores what the list of a connection says anew. A picture that isn't here yet is fetched too. */
export async function updateGroup(group: ConversationRecord, changes: Fields): Promise<void> {
  const account = requireCurrentUser();
  await storeGroupFields(group, changes, account);
  const { chatId, imageUrl, thumbLocalUrl } = group;
  if (imageUrl && !thumbLocalUrl && changes.imageUrl === undefined) fetchPicture(chatId, imageUrl);
}

/**
 * Stores a group as the server describes it, and creates it here if need be. With `asked`, rejects with an
 * `OutrunError` if the group has changed since.
 */
export async function storeDescribedGroup(
  entry: Record<string, unknown>,
  account: string,
  asked?: Asked,
): Promise<ConversationRecord | null> {
  const fields = groupFieldsFrom(entry);
  const chatId = fields.chatId ?? "";
  const stored = await dbService.getConversationsbyId(chatId, account);
  assertSignedIn(account);
  if (asked !== undefined) words.take(nameIn(account, chatId), asked);
  if (stored) await storeGroupFields(stored, fields, account);
  else await createFirstGroup({ ...entry, ...fields });
  return dbService.getConversationsbyId(chatId, account);
}

/**
 * Fetches the group as the server has it. Null when the account has no business in it; the row is
 * then left as it is. Rejects when the server can't say. Every caller has a question of his own: the
 * answer to an earlier one may be older than what he has just changed. A group that is deleted meanwhile stays
 * away, although the server describes it to whoever once came by its link.
 */
export async function refreshGroup(
  groupId: string,
  account: string,
): Promise<ConversationRecord | null> {
  let wasHere = false;
  const ask = async (asked: Asked) => {
    const isHere = (await dbService.getConversationsbyId(groupId, account)) !== null;
    if (wasHere && !isHere) return null;
    wasHere = isHere;
    assertSignedIn(account);
    const event = EGroupEvents.GET_GROUP_DETAIL_BY_ID;
    const answer = await askAsMember(event, { groupId }, groupDetailReplyShape);
    return answer && storeDescribedGroup({ ...answer.response, groupId }, account, asked);
  };
  const group = await inTurn(nameIn(account, groupId), () => askForNewest(ask));
  inBackground("Settling a group's key", settleGroupKey(groupId, account));
  return group;
}

/** What this phone calls somebody. */
export async function nameOf(userNumber: string): Promise<string> {
  const { isFriend, user } = await checkIfFriends(userNumber);
  return isFriend && user.imHisFriend ? user.userName : user.userAlias;
}

type Ending = Extract<TextKey, "ADMIN_TERMINATED_THE_GROUP" | "ADMIN_KEPT_YOU_OUT">;

/**
 * Says why the group has gone. A person who was away comes back behind the lock, and reads it once
 * that has lifted.
 */
async function sayWhyItWent(ending: Ending, groupName: string, admin: string): Promise<void> {
  const account = currentUserNumber();
  const name = await nameOf(admin);
  if (account !== currentUserNumber() || isConcealing()) return;
  sayNews(translateText(ending, groupName, name));
}

/** What was asked about the group until it has gone would bring it back. */
export async function removeGroup(groupId: string, account: string): Promise<void> {
  // Another account of this phone may be in the group as well.
  assertSignedIn(account);
  words.noteChange(nameIn(account, groupId));
  await corvelService.deleteSingleChat({ chatId: groupId });
  words.noteChange(nameIn(account, groupId));
}

/** Takes the group off this phone, and says which admin did what, if one did. */
export async function deleteGroup(
  groupId: string,
  { from = "", ending = "ADMIN_TERMINATED_THE_GROUP" }: { from?: string; ending?: Ending } = {},
): Promise<void> {
  const account = requireCurrentUser();
  const group = await dbService.getConversationsbyId(groupId, account);
  const isOpen = globalState.currentChat === groupId;
  await removeGroup(groupId, account);
  await forgetGroupKeys(groupId, account);
  if (account !== currentUserNumber()) return;
  if (isOpen) {
    // An admin who deletes the group must not close a report about it.
    emitLocalEvent(EListners.closeAllModals, "ReportUser");
    navigationEmit({ type: "reset", routeName: Screens.messages });
  }
  if (group && from && from !== account) {
    inBackground("Naming an admin", sayWhyItWent(ending, group.groupName, from));
  }
}

/**
 * Fetches the members whom this phone can't name yet. One who can't be had keeps his number. All lookups
 * share one queue, and a new phone meets thousands: somebody who is waited for mustn't stand behind them.
 */
export async function getGroupMembersDetail(group: ConversationRecord): Promise<void> {
  const account = requireCurrentUser();
  await inTurn(`members for ${account}`, async () => {
    const friends = await dbService.getAllFriendsNumbers(account);
    const known = new Set([account, ...friends.map(({ userNumber }) => userNumber)]);
    const members = new Set([...usersOf(group), ...group.admin, ...group.rejectedUsers]);
    for (const member of members) {
      if (currentUserNumber() !== account) return;
      if (!known.has(member)) await tolerate("Fetching a member", checkFriendAndSave(member));
    }
  });
}
