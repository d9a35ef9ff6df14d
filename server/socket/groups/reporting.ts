/** Authors learn who has their messages, files included. */
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { GroupPost } from "../../store/groupPosts";
import { showsDelivery } from "../../views/referral";
import type { Hub } from "../hub";
import type { Sender } from "../post/gate";
import { mostBeforeReports, shareFor } from "../post/space";
import { serversCreated, shareInGroup } from "./groupPost";
import { hasJoined, seatIn } from "./rights";
import { hasOwnSpace, mayStoreInGroups } from "./space";

/** The report that nothing is left for the receiver to fetch. */
const IS_COMPLETE = "pendingDownloads";

/**
 * Sends one report for each author and group, but none to an author from whom the receiver hides
 * what has reached him.
 */
export function reportDelivery(hub: Hub, receiver: Sender, posts: readonly GroupPost[]): void {
  const { account } = receiver;
  const byAuthor = new Map<string, GroupPost[]>();
  for (const post of posts) {
    if (post.sender === account || !hasTrait(post.type, "content")) continue;
    if (!showsDelivery(hub.store, account, post.sender)) continue;
    const name = `${post.groupId} ${post.sender}`;
    byAuthor.set(name, [...(byAuthor.get(name) ?? []), post]);
  }
  for (const reported of byAuthor.values()) reportTo(hub, receiver, reported);
}

function reportTo(hub: Hub, receiver: Sender, posts: readonly GroupPost[]): void {
  const { account } = receiver;
  const [{ groupId, sender } = { groupId: "", sender: "" }] = posts;
  const seat = seatIn(hub, groupId, sender);
  const type = EGroupTypes.DELIVERY;
  const part = shareFor(type);
  if (!seat || !hasJoined(seat.own) || !mayStoreInGroups(hub, receiver, part)) return;
  const created = serversCreated(hub);
  const members = seat.members.filter(hasJoined).map((member) => member.account);
  const content = JSON.stringify({
    created: posts.map((post) => post.created),
    userNumber: account,
    type: IS_COMPLETE,
    silent: members.filter((member) => !showsDelivery(hub.store, member, sender)),
  });
  const record = { type, created, time: created, user: account, content };
  const chat = { chatId: groupId, conversationId: groupId };
  const event = { type, ...chat, created, user: account, content };
  shareInGroup(hub, receiver, seat.group, record, { to: [sender], event });
  if (hasOwnSpace(hub, receiver, part)) return;
  const name = { groupId, sender: account, created };
  hub.store.groupPosts.dropWhereMoreThan(mostBeforeReports(hub), name);
}

/** In a group, the own devices learn how far it has been read, also those that are away. */
export function shareReadMark(hub: Hub, reader: Sender, groupId: string, readUpTo: string): void {
  const { account } = reader;
  const seat = seatIn(hub, groupId, account);
  const hasOthers = hub.store.devices.holding(account).length > 1;
  if (!seat?.own || !hasOthers) return;
  const type = EMsgTypes.messageSeen;
  const created = serversCreated(hub);
  // The marks that wait for the reading device come from other devices, which may have read further.
  hub.store.groupPosts.dropFor([account], groupId, {
    types: [type],
    sender: account,
    spared: reader.udid,
  });
  const record = { type, created, time: created, user: account, content: readUpTo };
  const event = { type: EGroupTypes.CREATE_MESSAGE };
  shareInGroup(hub, reader, seat.group, record, { to: [account], event });
}
