/** How much of an author's posts may wait for the people of his groups, and how large each may be. */
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { DAY } from "../../time";
import type { Hub } from "../hub";
import type { Sender } from "../post/gate";
import { CONTENT } from "../post/rules";
import { countStored, KB, mayStore, SHARE_FOR_CONTENT, sizeLimitOf } from "../post/space";

/** What a device's copy costs beside the body. */
const KB_PER_COPY = 0.1;
const SHARE_WITH_FAREWELLS = 1.25;
/** Younger posts are kept for absent devices, however little space their author has left. */
const WAITS_FOR_ABSENT = 90 * DAY;

/** Messages of these types hold long lists of ids. */
const isList = (type: string) => type.startsWith("GROUP_DELETE_") || type === EGroupTypes.DELIVERY;

const limitOf = (type: string) => (isList(type) ? "textKb" : sizeLimitOf(type));

const waitingOf = ({ store }: Hub, { account }: Sender) => store.groupPosts.bytesFrom(account);

/** Whether what waits of the sender's takes up less than this share of his space. */
const fillsLessThan = (share: number, hub: Hub, from: Sender): boolean =>
  waitingOf(hub, from) / KB < hub.limiter.most("waitingKbInGroups") * share;

/** People can still leave, or take something back, when they have no space left to write. But not without end. */
export const hasSpaceForFarewells = (hub: Hub, from: Sender): boolean =>
  fillsLessThan(SHARE_WITH_FAREWELLS, hub, from) &&
  hub.limiter.hasLeft("groupPosts", from.account, SHARE_WITH_FAREWELLS) &&
  mayStore(hub, from, { waiting: () => waitingOf(hub, from) });

/** Of all others, the name stays once they have arrived. */
const isRemembered = (type: string) =>
  ![EGroupTypes.DELIVERY, EGroupTypes.KEY_CHANGED, EMsgTypes.messageSeen].some((it) => it === type);

const mayPost = ({ limiter }: Hub, { account }: Sender, type: string): boolean =>
  !isRemembered(type) || limiter.hasLeft("groupPosts", account);

/** Whether more of the sender's posts may wait. */
export function hasSpaceInGroups(hub: Hub, from: Sender, type: string): boolean {
  const part = hasTrait(type, "content") ? SHARE_FOR_CONTENT : 1;
  const waiting = () => waitingOf(hub, from);
  return (
    fillsLessThan(part, hub, from) &&
    mayPost(hub, from, type) &&
    mayStore(hub, from, { waiting, part })
  );
}

/**
 * Makes space for an author who has just been refused. Otherwise one phone that is never opened
 * again would keep him from writing in any group, for good.
 */
export function makeSpaceInGroups(hub: Hub, from: Sender): void {
  // The sender's address has stored enough for today, and giving up old posts wouldn't change that.
  if (fillsLessThan(SHARE_FOR_CONTENT, hub, from)) return;
  const { store, turns } = hub;
  const { account } = from;
  const oldest = { sender: account, types: CONTENT, time: Date.now() - WAITS_FOR_ABSENT };
  turns.run("Making space in groups", () => {
    store.devices.savePresence();
    store.groups.idsOf(account).find((id) => store.groupPosts.giveUpOldest(id, oldest) > 0);
  });
}

/** Refuses a post that is too large, and counts any other with its copies. */
export function spendSpaceInGroups(
  hub: Hub,
  from: Sender,
  post: { type: string; user: string },
  copies: number,
): void {
  const { limiter } = hub;
  const kilobytes = Buffer.byteLength(JSON.stringify(post)) / KB;
  limiter.hold(limitOf(post.type), kilobytes);
  countStored(hub, from, kilobytes + KB_PER_COPY * copies);
  if (isRemembered(post.type)) limiter.count("groupPosts", post.user);
}
