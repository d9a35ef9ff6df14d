/** How large a message may be, and how much of one sender's may wait for one receiver. */
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { Context } from "../../context";
import type { LimitName } from "../../limits";
import type { Asker } from "../../security/lookups";
import type { Audience } from "./gate";

export const KB = 1024;

/** New content stops here, so that it can still be edited and erased. */
export const SHARE_FOR_CONTENT = 0.8;

/** Phones send these by themselves. Others can make them send many, and mustn't silence their owners by that. */
const AUTOMATIC: readonly string[] = [
  EMsgTypes.delivery,
  EGroupTypes.DELIVERY,
  EMsgTypes.userPrivacy,
];
const SHARE_FOR_AUTOMATIC = 0.5;

/** The part of a sender's space that messages of this type may fill. */
export function shareFor(type: string): number {
  if (AUTOMATIC.includes(type)) return SHARE_FOR_AUTOMATIC;
  return hasTrait(type, "content") ? SHARE_FOR_CONTENT : 1;
}

/** This much may wait for each receiver, whatever waits for others: people who never fetch theirs silence nobody. */
const RESERVE_KB = 64;

/** Of the space that all strangers share. The rest is for the first words of others. */
const SHARE_FOR_FEW = 0.75;
const FIRST_WORDS_KB = 16;

export type SizeLimit = "signalKb" | "noticeKb" | "textKb" | "previewsKb";

export function sizeLimitOf(type: string): SizeLimit {
  if (type === EMsgTypes.text || hasTrait(type, "amendment")) return "textKb";
  if (hasTrait(type, "content")) return "previewsKb";
  const isNotice = type === EMsgTypes.vemmoMeta || type === EMsgTypes.userPrivacy;
  return isNotice || hasTrait(type, "shown") ? "noticeKb" : "signalKb";
}

const WAITING_LIMITS = {
  friend: "waitingKbFromFriend",
  stranger: "waitingKbFromStranger",
  blocked: "waitingKbFromBlocked",
} as const;

export const isFromStranger = ({ closeness }: Audience) =>
  closeness === "stranger" || closeness === "blocked";

const pairOf = ({ sender, account }: Audience) => `${sender.account} ${account}`;

const DAILY_LIMITS = {
  friend: "kbToFriend",
  stranger: "kbToStranger",
  blocked: "kbToStranger",
} as const;

/** Even between friends there is an end for each day: a changed app can send what nobody ever sees. */
export const mayReach = ({ limiter }: Pick<Context, "limiter">, audience: Audience): boolean =>
  audience.closeness === "self" ||
  (limiter.hasLeft(DAILY_LIMITS[audience.closeness], pairOf(audience)) &&
    (!isFromStranger(audience) || limiter.hasLeft("kbToStrangers", audience.sender.account)));

/** What most of a stranger's items cost at least: the phone then fetches his record, with his small picture. */
export const LOOK_UP_KB = 16;

export function countReached(
  { limiter }: Pick<Context, "limiter">,
  audience: Audience,
  kilobytes: number,
): void {
  if (audience.closeness === "self") return;
  limiter.count(DAILY_LIMITS[audience.closeness], pairOf(audience), kilobytes);
  if (isFromStranger(audience)) limiter.count("kbToStrangers", audience.sender.account, kilobytes);
}

interface Waiting {
  /** All that waits of the sender's. */
  bytes(): number;
  /** His space, of which that may fill `part`. */
  limit: "waitingKbFromAccount" | "waitingKbInGroups" | null;
  part: number;
}

/**
 * Whether more of the sender's may wait. His address may have only so much stored in a day. Past that, each account
 * there has a little of its own.
 */
export function mayWait(
  { limiter }: Pick<Context, "limiter">,
  { account, address }: Asker,
  { bytes, limit, part }: Waiting,
): boolean {
  const isBelow = (name: LimitName) => bytes() < limiter.most(name) * KB * part;
  if (limit && !isBelow(limit)) return false;
  const isStored =
    limiter.hasLeft("storedKbByAddress", address) ||
    isBelow("storedKbAmongMany") ||
    limiter.hasLeft("storedKbAmongMany", account, part);
  if (!isStored) limiter.tell("storedKbByAddress");
  return isStored;
}

export function countStored(
  { limiter }: Pick<Context, "limiter">,
  { account, address }: Asker,
  kilobytes: number,
): void {
  if (!limiter.hasLeft("storedKbByAddress", address)) {
    limiter.count("storedKbAmongMany", account, kilobytes);
  }
  limiter.count("storedKbByAddress", address, kilobytes);
}

/** The next item's size plays no part: a small one must not slip past a large one that was put off. */
export function hasSpace(
  { store: { inbox }, limiter }: Pick<Context, "store" | "limiter">,
  audience: Audience,
  part = 1,
): boolean {
  const { sender, account, closeness } = audience;
  const perKb = part * KB;
  const waiting = inbox.bytesBetween(sender.account, account, isFromStranger(audience));
  if (closeness !== "self" && waiting >= limiter.most(WAITING_LIMITS[closeness]) * perKb)
    return false;
  if (!mayReach({ limiter }, audience)) return false;
  if (isFromStranger(audience)) {
    const share = waiting < FIRST_WORDS_KB * KB ? 1 : SHARE_FOR_FEW;
    const most = limiter.most("waitingKbFromAllStrangers") * perKb * share;
    if (inbox.bytesFromStrangers(account) >= most) return false;
  }
  const isLittle = waiting < RESERVE_KB * perKb;
  if (!isLittle && inbox.lengthFor(account) >= limiter.most("waitingItems")) return false;
  const limit = isLittle ? null : "waitingKbFromAccount";
  return mayWait({ limiter }, sender, {
    bytes: () => inbox.bytesFrom(sender.account),
    limit,
    part,
  });
}
