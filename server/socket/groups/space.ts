/** How much of an author's posts may wait for the people of his groups, and how large each may be. */
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { refuse } from "../../refusal";
import { inStretches } from "../../steps";
import type { Group } from "../../store/groups";
import { DAY } from "../../time";
import { describeGroup } from "../../views/group";
import type { Hub } from "../hub";
import { ownDevicesOf, type Sender } from "../post/gate";
import { CONTENT } from "../post/rules";
import {
  countStored,
  isBelow,
  KB,
  mayStore,
  SHARE_FOR_CONTENT,
  SHARE_WITH_FAREWELLS,
  shareFor,
  sizeLimitOf,
  spendStored,
} from "../post/space";

/** What a device's copy costs beside the body. */
const KB_PER_COPY = 0.1;
/** Younger posts are kept for whoever hasn't got them, however little space their author has left. */
const WAITS_FOR_ABSENT = 90 * DAY;
/** The oldest are given up until no more than this is taken, so that it isn't done for each new post. */
const SHARE_ONCE_MADE = 0.75;

/** By these somebody goes, an invitation is declined, or the group ends. */
const PARTINGS: readonly string[] = [
  EGroupTypes.REMOVE_USER,
  EGroupTypes.REJECT_GROUP,
  EGroupTypes.DELETE_GROUP,
];

/** Messages of these types hold long lists of ids. */
const isList = (type: string) => type.startsWith("GROUP_DELETE_") || type === EGroupTypes.DELIVERY;

const limitOf = (type: string) => (isList(type) ? "listKb" : sizeLimitOf(type));

const waitingOf = ({ store }: Hub, { account }: Sender) => store.groupPosts.bytesFrom(account);

export const hasOwnSpace = (hub: Hub, from: Sender, part: number): boolean =>
  isBelow(hub, "waitingKbInGroups", waitingOf(hub, from), part);

export const mayStoreInGroups = (hub: Hub, from: Sender, part: number): boolean =>
  mayStore(hub, from, () => waitingOf(hub, from), part);

const mayFill = (hub: Hub, from: Sender, part: number): boolean =>
  hasOwnSpace(hub, from, part) && mayStoreInGroups(hub, from, part);

/**
 * Whoever goes makes less of all, and nobody can go more often than he has come. So that always passes, and what is taken
 * back does when its author has no space left to write, though not without end.
 */
export const hasSpaceForFarewells = (hub: Hub, from: Sender, type: string): boolean =>
  PARTINGS.includes(type) ||
  (hub.limiter.hasLeft("groupPosts", from.account, SHARE_WITH_FAREWELLS) &&
    mayFill(hub, from, SHARE_WITH_FAREWELLS));

/** Whether a post's name is kept once everybody has it. An author may add only so many of those in a day. */
const isRemembered = (type: string) =>
  ![EGroupTypes.DELIVERY, EGroupTypes.KEY_CHANGED, EMsgTypes.messageSeen].some((it) => it === type);

/** Whether more of the sender's posts may wait. */
export const hasSpaceInGroups = (hub: Hub, from: Sender, type: string): boolean =>
  (!isRemembered(type) || hub.limiter.hasLeft("groupPosts", from.account)) &&
  mayFill(hub, from, shareFor(type));

/**
 * Makes space for an author who is being refused. Otherwise one phone that is never opened again, or that takes
 * nothing, would keep him from writing in any group, for good.
 */
function makeSpaceInGroups(hub: Hub, from: Sender): void {
  const { store, errands } = hub;
  const { account } = from;
  const old = { sender: account, types: CONTENT, upTo: Date.now() - WAITS_FOR_ABSENT };
  function* giveUp(): Generator<void> {
    // The errand before this one has made space, or it is the sender's address that has stored enough for today.
    if (hasOwnSpace(hub, from, SHARE_FOR_CONTENT)) return;
    for (const id of store.groups.idsOf(account)) {
      for (const _ of store.groupPosts.withdraw(id, old)) {
        if (hasOwnSpace(hub, from, SHARE_ONCE_MADE)) return;
        yield;
      }
    }
  }
  errands.run(from, "Making space in groups", () => inStretches(giveUp(), () => {}));
}

/** Refuses for now. */
export function putOffInGroups(hub: Hub, from: Sender): never {
  makeSpaceInGroups(hub, from);
  return hub.post.putOff(ownDevicesOf(from));
}

const kilobytesOf = (post: object): number => Buffer.byteLength(JSON.stringify(post)) / KB;

/**
 * Whoever goes keeps a view of the group, and nobody can be kept from going. So what that takes counts as these people are
 * invited, or come by themselves.
 */
export function spendViews(hub: Hub, from: Sender, group: Group, people: readonly string[]): void {
  const [one] = people;
  if (!one) return;
  const kilobytes = kilobytesOf(describeGroup(hub, group, one, true)) * people.length;
  if (!spendStored(hub, from, kilobytes)) refuse("too_many_requests");
}

/**
 * Of a phone and a laptop. To greet a line anew costs more than the largest post, and counts for its reader: whoever
 * writes could hold up everybody at the expense of all members.
 */
const LINES_OF_ANYBODY = 2;

/** To how many lines of each reader the post goes at once. Twenty accounts can have hundreds. */
export const linesAtOnce = ({ limiter }: Hub, post: object, readers: number): number =>
  Math.max(
    LINES_OF_ANYBODY,
    Math.floor(limiter.most("postKbToAll") / (kilobytesOf(post) * readers)),
  );

/** Refuses a post that is too large, and counts any other with its copies. */
export function spendSpaceInGroups(
  hub: Hub,
  from: Sender,
  post: { type: string },
  copies: number,
): void {
  const kilobytes = kilobytesOf(post);
  hub.limiter.hold(limitOf(post.type), kilobytes);
  hub.limiter.hold("postKbToAll", kilobytes * copies);
  countStored(hub, from, kilobytes + KB_PER_COPY * copies);
}

/** For a post's first time. When the server repeats one to somebody, that isn't its author's doing. */
export function countPost({ limiter }: Hub, { account }: Sender, type: string): void {
  if (isRemembered(type)) limiter.count("groupPosts", account);
}
