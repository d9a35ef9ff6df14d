/** Authors learn who has their messages, files included. */
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { GroupPost } from "../../store/groupPosts";
import { hidingDelivery, showsDelivery } from "../../views/referral";
import type { Hub } from "../hub";
import type { Sender } from "../post/gate";
import { mostBeforeReports, shareFor } from "../post/space";
import { serversCreated, shareInGroup } from "./groupPost";
import { hasJoined, seatIn } from "./rights";
import { hasOwnSpace, mayStoreInGroups } from "./space";

/** The report that nothing is left for the receiver to fetch. */
const IS_COMPLETE = "pendingDownloads";

/** What each has written in each group. */
export function byAuthor(posts: readonly GroupPost[]): Iterable<readonly GroupPost[]> {
  const found = new Map<string, GroupPost[]>();
  for (const post of posts) {
    const name = `${post.groupId} ${post.sender}`;
    const others = found.get(name);
    if (others) others.push(post);
    else found.set(name, [post]);
  }
  return found.values();
}

/**
 * Sends one report for what an author has written in a group, unless the receiver hides from him what has
 * reached him.
 */
export function reportDelivery(hub: Hub, receiver: Sender, written: readonly GroupPost[]): void {
  const { account } = receiver;
  const posts = written.filter((post) => hasTrait(post.type, "content"));
  const [post] = posts;
  if (!post || post.sender === account || !showsDelivery(hub.store, account, post.sender)) return;
  const { groupId, sender } = post;
  const seat = seatIn(hub, groupId, sender);
  const type = EGroupTypes.DELIVERY;
  const part = shareFor(type);
  if (!seat || !hasJoined(seat.own) || !mayStoreInGroups(hub, receiver, part)) return;
  const created = serversCreated(hub);
  const silent = hidingDelivery(hub.store, seat.members.filter(hasJoined), sender);
  const content = JSON.stringify({
    created: posts.map((post) => post.created),
    userNumber: account,
    type: IS_COMPLETE,
    silent: silent.map((member) => member.account),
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
  const record = { type, created, time: created, user: account, content: readUpTo };
  const event = { type: EGroupTypes.CREATE_MESSAGE };
  shareInGroup(hub, reader, seat.group, record, { to: [account], event });
  hub.store.groupPosts.keepFurthestMark(account, groupId);
}
