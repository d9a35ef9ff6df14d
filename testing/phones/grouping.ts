/*
 * Builds groups of real phones on one server and reads back what each of them holds.
 * `invitingGroup` opens the phones and has the first create the group; `joinedGroup` goes on until
 * every phone counts all members. News reaches each phone in its own time, so the helpers poll the
 * databases instead of relying on a single read. Tests then write with `sayIn` and compare chats
 * through `historyOn` or `wordsOn`.
 */
import { expect } from "vitest";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { MessageRecord } from "@/wire/records/message";
import type { TestServer } from "../network/server";
import { loadBanner } from "./banner";
import { allTold, type Chatter, eventually, load } from "./chatting";
import { befriend, type Messenger, openMessenger, openServer } from "./messenger";

/**
 * Builds on the `load` for plain chats, so that a `Member` also fits the helpers that take a
 * `Chatter`.
 */
export async function loadGroups() {
  const { groupActions } = await import("@/groups/actions");
  const { sendMedia } = await import("@/messaging/media/send");
  const { sendInOrder } = await import("@/messaging/outbox/queue");
  const { setOwnReaction } = await import("@/messaging/send/reactions");
  const { downloadMedia, onDownload } = await import("@/messaging/media");
  const { checkGroupLinkValidOrNot } = await import("@/services/links/groupInvitations");
  const { secrets } = await import("@/core/prefs");
  const { alertRequests, alertService } = await import("@/core/alerts");
  const { appStore } = await import("@/core/store");
  const { watchExpiry } = await import("@/messaging/control/chats/expiry");
  const { filterMentionDataFromTextContent } = await import("@/services/texts/mentions");
  const { setPinLockShown } = await import("@/core/appLock");
  const { isSending } = await import("@/services/session/sending");
  const { deliveryToMembers } = await import("@/ui/chat/details/delivery");
  const { greetHeir } = await import("@/groups/record/heirs");
  return {
    ...(await load()),
    ...(await loadBanner()),
    groupActions,
    setPinLockShown,
    greetHeir,
    deliveryToMembers,
    isSending,
    sendMedia,
    sendInOrder,
    setOwnReaction,
    downloadMedia,
    onDownload,
    checkGroupLinkValidOrNot,
    secrets,
    alertRequests,
    alertService,
    // Reads the list when called, so a test sees the toasts of that moment.
    newsShown: () => appStore.getState().customToastsList.map(({ toastMessage }) => toastMessage),
    watchExpiry,
    filterMentionDataFromTextContent,
  };
}

/** A phone whose owner takes part in groups. */
export type Member = Messenger<Awaited<ReturnType<typeof loadGroups>>>;

export const openMember = (server: TestServer, name: string): Promise<Member> =>
  openMessenger(server, name, { load: loadGroups });

export async function groupOn(
  phone: Member | Chatter,
  groupId: string,
): Promise<ConversationRecord | null> {
  // A copy: the store changes the record itself in place.
  const group = await phone.dbService.getConversationsbyId(groupId);
  // A missing group stays null. The copy is one level deep: lists inside it are still those of the
  // record that was read.
  return group && { ...group };
}

/** The same for one that must be there. */
export async function rowOn(phone: Member, groupId: string): Promise<ConversationRecord> {
  // `expect.fail` throws, so the caller never gets null.
  return (await groupOn(phone, groupId)) ?? expect.fail("The group is gone");
}

/** Ada's group, to which all the others are invited. */
export async function invitingGroup<Names extends readonly string[]>(...names: Names) {
  const server = await openServer();
  const members: Member[] = [];
  // Opened one after another, so that `members` keeps the order of `names` and the first name is
  // the one who creates the group.
  for (const name of names) members.push(await openMember(server, name));
  const [ada, ...others] = members;
  if (!ada) throw new Error("A group needs somebody");
  // Only the first is befriended with the others. With "Ada", "Ben" and "Cy", Ada knows both, but
  // Ben and Cy are not made contacts of each other.
  for (const other of others) await befriend(ada, other);
  const { groupId } = await ada.groupActions.create({
    name: "Walkers",
    members: others.map(({ userNumber }) => userNumber),
  });
  // One phone was pushed for each name, so the cast holds; it lets a test take the members apart
  // without checking each for undefined.
  return { server, members: members as { [Place in keyof Names]: Member }, groupId };
}

/** The same once they have joined. */
export async function joinedGroup<Names extends readonly string[]>(...names: Names) {
  const group = await invitingGroup(...names);
  const { members, groupId } = group;
  // The first member made the group and has no invitation to accept.
  for (const phone of members.slice(1)) await joinWhenInvited(phone, groupId);
  for (const phone of members) {
    // Each phone learns of a joining separately. With three names, all three phones have to list
    // three members before the group is handed over; otherwise a test could begin while one of
    // them still counts fewer.
    await eventually(async () => (await groupOn(phone, groupId))?.chatContainIDs).toHaveLength(
      members.length,
    );
  }
  return group;
}

/** Resolves once the server counts him in, also if the phone happens to be connecting anew. */
export async function joinWhenInvited(phone: Member, groupId: string): Promise<void> {
  // The invitation has to be on the phone before it can be accepted. Until the group is there, the
  // poll reads undefined and tries again.
  await eventually(async () => (await groupOn(phone, groupId))?.users).toContain(phone.userNumber);
  await phone.groupActions.accept(groupId);
  await allTold(phone);
}

/** Writes in the group, and gives the row once the server has taken it. */
export async function sayIn(groupId: string, phone: Member, text: string): Promise<MessageRecord> {
  const { message, sent } = await phone.groupActions.write({ groupId, text });
  // It waits where the phone has yet to hear that somebody has joined.
  const isSent = async () => (await phone.dbService.getMessagebyCreated(message))?.isMsgSent;
  // If `sent` gives true, the server has the message already. Otherwise the row is read again
  // until it is marked as sent.
  if (!(await sent)) await eventually(isSent).toBe(true);
  return message;
}

/** In the order of the chat. */
export async function historyOn(phone: Member, groupId: string): Promise<MessageRecord[]> {
  const rows = await phone.dbService.getMessagebyChatId(groupId);
  // Rows of the same time are ordered by the writer's number, so that phones can be compared
  // whatever order they stored them in. Numbers are compared, not text: of users 20 and 3, user 3
  // comes first.
  return rows.toSorted(
    (one, other) => Number(one.time) - Number(other.time) || Number(one.user) - Number(other.user),
  );
}

export async function wordsOn(phone: Member, groupId: string): Promise<string[]> {
  const rows = await historyOn(phone, groupId);
  return rows.filter(({ type }) => type === "text").map(({ content }) => content);
}
