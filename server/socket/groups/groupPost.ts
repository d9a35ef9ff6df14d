/** How something reaches the people of a group. All of it is to be used within a turn. */
import { EGroupEvents, EGroupTypes } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import type { GroupKeyData, ServerGroup } from "@/wire/socket/groups";
import { idOfNote } from "@/wire/time";
import { inStretches, mapped, type Steps } from "../../steps";
import type { DeviceRef } from "../../store/devices";
import type { WaitingPost } from "../../store/groupPosts";
import type { Group, Presence } from "../../store/groups";
import { fileAt } from "../../views/files";
import { describeGroup } from "../../views/group";
import { hidingDelivery } from "../../views/referral";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import type { Sender } from "../post/gate";
import { countTold } from "../post/pace";
import { isInside, keepsGroup, placeIn } from "./rights";
import { countPost, linesAtOnce, spendSpaceInGroups } from "./space";

/** A post's name is kept for a month, when its body has long gone and counts no more. */
const LONGEST_NAME = 100;

/** A message with what the server vouches for. */
export interface GroupRecord {
  type: string;
  created: string;
  /** Who wrote it. */
  user: string;
  [field: string]: unknown;
}

interface Distribution {
  to: readonly string[];
  /** The live event around the record. */
  event: { type: EGroupTypes; [field: string]: unknown };
}

/** Types of messages that hand out the group's key. */
export const PERSONAL: readonly string[] = [
  EGroupTypes.REQUEST_ADD_USER,
  EGroupTypes.ON_ACCEPT_INVITE,
  EGroupTypes.KEY_CHANGED,
];

/** The id of what the server writes in somebody's name. */
export const serversCreated = (hub: Hub) => idOfNote(hub.nextCreated());

/** What the server writes in somebody's name about him. */
export function recordAbout(hub: Hub, user: string, type: string): GroupRecord {
  const created = serversCreated(hub);
  return { type, created, time: created, user, content: user };
}

const placedIn = ({ id }: Group, record: GroupRecord): GroupRecord => ({
  ...record,
  groupId: id,
  chatId: id,
  conversationId: id,
});

/** The group as this account may see it: whoever had to go sees it as it was then. */
export function viewOf(hub: Hub, group: Group, account: string): object {
  const { groups } = hub.store;
  const own = groups.membersOf(group.id).find((member) => member.account === account);
  const lastView = isInside(own) ? null : groups.member(group.id, account)?.lastView;
  if (!lastView) return describeGroup(hub, group, account);
  const { groupImage, ...view } = lastView;
  // The group may have had another picture since. A phone that lacks the former one would ask for it again and again.
  const isPictureGone = groupImage && !fileAt(hub.store, String(groupImage));
  return isPictureGone ? view : lastView;
}

export const keyFor = ({ groupKeys, store }: Hub, group: Group, account: string): GroupKeyData =>
  groupKeys.wrap(group, store.accounts.get(account).publicKey);

/**
 * What only one receiver can read is made when it is sent, and never stored: by then he may have
 * another key than when it was written. Nothing can be made once the group has ended, as its key is gone.
 */
function personalFields(hub: Hub, group: Group, account: string, { type, user }: GroupRecord) {
  if (!PERSONAL.includes(type) || group.isDeleted) return null;
  if (type === EGroupTypes.KEY_CHANGED) return keyFor(hub, group, account);
  const groupInfo = { ...viewOf(hub, group, account), userNumber: user };
  return { ...keyFor(hub, group, account), from: user, groupInfo };
}

function recordFor(record: GroupRecord, personal: object | null): GroupRecord {
  return personal ? { ...record, content: JSON.stringify(personal) } : record;
}

/** Keeps a copy for each device until that device has it. */
export function keepInGroup(
  hub: Hub,
  from: Sender,
  group: Group,
  given: GroupRecord,
  to: readonly string[],
): GroupRecord {
  const { groupPosts } = hub.store;
  const record = placedIn(group, given);
  spendSpaceInGroups(hub, from, record, to.length);

  const { type, created, user: sender, bubbleMessageAddedTime, fileUrl } = record;
  const nameIn = (field: unknown) => String(field ?? "").slice(0, LONGEST_NAME);
  const file = hasTrait(type, "uploaded") && typeof fileUrl === "string" ? nameIn(fileUrl) : null;
  const addedTime = nameIn(bubbleMessageAddedTime);
  const post = { groupId: group.id, sender, created, type, addedTime, file, body: record };
  const id = groupPosts.put(post);
  groupPosts.address(id, to, from);
  if (file !== null) groupPosts.claimFile(id);
  return record;
}

type Withdrawal = Parameters<Hub["store"]["groupPosts"]["withdraw"]>[1];

/** Takes back what nobody is to read any more, files included. */
export function withdraw(hub: Hub, from: Sender, groupId: string, selection: Withdrawal): void {
  const files = hub.store.groupPosts.withdraw(groupId, selection);
  const steps = inStretches(files, (file) => {
    if (file !== null) hub.keptFiles.releasePosted(groupId, file);
  });
  hub.errands.begin(from, "Taking back what was written in a group", steps);
}

/** Drops all that waits for these accounts in the group. */
export function dropAllFor(
  hub: Hub,
  from: Sender,
  accounts: readonly string[],
  groupId: string,
): void {
  const posts = hub.store.groupPosts.dropAllFor(accounts, groupId);
  hub.errands.begin(
    from,
    "Dropping a group's messages",
    inStretches(posts, () => {}),
  );
}

const isFrom = (from: Sender, { account, udid }: DeviceRef) =>
  account === from.account && udid === from.udid;

/** The account's connected devices, except the one from which the message comes. */
const presentOf = ({ connections }: Hub, account: string, from: Sender) =>
  connections.served(account).filter((connection) => !isFrom(from, connection));

/** Only the author's other devices learn who is still to get the message. */
const namesAwaited = ({ type, user }: GroupRecord, account: string) =>
  user === account && hasTrait(type, "content");

/** Makes the event once more of the stored post, if that is content. */
function rereading(
  { store }: Hub,
  { account, udid }: DeviceRef,
  { type, user, created }: GroupRecord,
  event: { groupId: string },
  more: object,
) {
  if (!hasTrait(type, "content")) return undefined;
  return () => {
    const body = store.groupPosts.bodyOf({ account, udid }, event.groupId, user, created);
    return body && { ...event, message: { ...body, ...more } };
  };
}

/** Sends the record to connected members, and keeps it for all. */
export function shareInGroup(
  hub: Hub,
  from: Sender,
  group: Group,
  given: GroupRecord,
  { to, event }: Distribution,
): void {
  const record = keepInGroup(hub, from, group, given, to);
  countPost(hub, from, record.type);
  const around = { groupId: group.id, from: record.user, ...event };
  const shared = { ...around, message: record };
  const forAuthor = { remainingDeliveredTo: to };
  function payloadFor(account: string): object {
    if (namesAwaited(record, account)) return { ...shared, message: { ...record, ...forAuthor } };
    const personal = personalFields(hub, group, account, record);
    return personal ? { ...shared, ...personal, message: recordFor(record, personal) } : shared;
  }
  const reader = to.find((account) => account !== from.account);
  // Phones report by themselves, and a popular author gets hundreds at once.
  if (reader && record.type !== EGroupTypes.DELIVERY) {
    const view = PERSONAL.includes(record.type) && viewOf(hub, group, reader);
    // It stands in the event and in the record.
    countTold(hub, from, to, [shared, view, view]);
  }
  const most = linesAtOnce(hub, record, to.length);
  for (const account of to) {
    const present = presentOf(hub, account, from);
    if (present.length === 0) continue;
    const payload = payloadFor(account);
    const more = namesAwaited(record, account) ? forAuthor : {};
    for (const [index, connection] of present.toReversed().entries()) {
      // Past that, the oldest are greeted anew, as if they had been slow.
      if (index >= most) {
        connection.isBehind = true;
        connection.missed.add(group.id);
      }
      const said = [EGroupEvents.GROUP_CONFIG, payload] as const;
      const reread = rereading(hub, connection, record, around, more);
      hub.post.sendInOrder(connection, from, said, group.id, { reread });
    }
  }
}

/** Tells connected members. The others find the change in their next `INIT`. */
export function tellInGroup(
  hub: Hub,
  from: Sender,
  group: Group,
  { to, event }: Distribution,
): void {
  const payload = { groupId: group.id, from: from.account, ...event };
  countTold(hub, from, to, payload);
  for (const account of to) {
    for (const connection of hub.connections.served(account)) {
      const said = [EGroupEvents.GROUP_CONFIG, payload] as const;
      const isAnswered = isFrom(from, connection);
      hub.post.sendInOrder(connection, from, said, group.id, { isAnswered });
    }
  }
}

const LISTS = [
  ...["admins", "invitedAdmins", "groupParticipants", "users", "leftUsers"],
  ...["rejectedUsers", "removedRequests", "pendingRequests", "rejectedRequests"],
] as const satisfies (keyof ServerGroup)[];

/** By group, which lists are the last that a device is to hear once more. */
const lastLists = new WeakMap<Connection, Map<string, symbol>>();

/**
 * For a device that has changed who is in the group, of which `shareInGroup` tells all but itself. What others had changed
 * before would undo that there, if it has yet to come. So the lists follow it. Those of a large group are long, so of
 * several that wait only the last leave, read anew.
 */
export function repeatLists(hub: Hub, caller: Connection, id: string): void {
  const { account } = caller;
  const last = lastLists.get(caller) ?? new Map<string, symbol>();
  lastLists.set(caller, last);
  const own = Symbol(id);
  function describe(): object | undefined {
    const place = last.get(id) === own ? placeIn(hub, id, account) : null;
    // A phone would ask for a group that it has just deleted.
    if (!place?.own || !keepsGroup(place.own)) return undefined;
    const view = recordFrom(viewOf(hub, place.group, account));
    const groupInfo = Object.fromEntries(LISTS.map((name) => [name, view[name]]));
    return { type: EGroupTypes.REQUEST_TO_JOIN_GROUP, groupId: id, from: account, groupInfo };
  }
  hub.turns.afterCommit(() => last.set(id, own));
  hub.post.sendInOrder(caller, caller, [EGroupEvents.GROUP_CONFIG], id, {
    isAnswered: true,
    reread: describe,
  });
}

/** The members of a group, and those of them who hide from an author what has reached them. */
interface Readers {
  members: ReadonlySet<string>;
  silent: readonly Presence[];
}

function readersIn({ store }: Hub, groupId: string, author: string): Readers {
  const members = store.groups.presencesIn(groupId);
  return {
    members: new Set(members.map(({ account }) => account)),
    silent: hidingDelivery(store, members, author),
  };
}

/**
 * Who has yet to get the author's post, as far as he may know: whoever hides that from him is among them for
 * good.
 */
function awaitedBy(
  { store }: Hub,
  post: Omit<WaitingPost, "body">,
  { members, silent }: Readers,
): string[] {
  const awaited = store.groupPosts.awaited(post).map((account) => ({ account }));
  const gone = awaited.filter(({ account }) => !members.has(account));
  const hiding = [...silent, ...hidingDelivery(store, gone, post.sender)];
  const isSilent = new Set(hiding.map(({ account }) => account));
  return [
    ...awaited.filter(({ account }) => !isSilent.has(account)),
    ...silent.filter(({ joinedAt }) => joinedAt <= Number(post.created)),
  ].map(({ account }) => account);
}

/** Posts as their receiver finds them in the batch. Each may be from another group, with hundreds of members. */
export function waitingRecords(
  hub: Hub,
  posts: readonly WaitingPost[],
  account: string,
): Steps<object[]> {
  const { store } = hub;
  const readersByGroup = new Map<string, Readers>();
  function readersOf({ groupId }: Pick<WaitingPost, "groupId">): Readers {
    const readers = readersByGroup.get(groupId) ?? readersIn(hub, groupId, account);
    readersByGroup.set(groupId, readers);
    return readers;
  }

  return mapped(posts, ({ body, ...post }) => {
    const group = store.groups.find(post.groupId);
    const record = { ...body, type: post.type, created: post.created, user: post.sender };
    const personal = group && personalFields(hub, group, account, record);
    // The app ignores this list unless it names the reader himself.
    const remainingDeliveredTo = namesAwaited(record, account)
      ? awaitedBy(hub, post, readersOf(post))
      : [account];
    return { ...recordFor(record, personal), remainingDeliveredTo };
  });
}
