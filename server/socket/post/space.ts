/** How large a message may be, and how much of one sender's may wait for one receiver. */
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { Context } from "../../context";
import { isLeftToReaders } from "../../disk";
import type { LimitName } from "../../limits";
import { refuse } from "../../refusal";
import { networkOf } from "../../security/address";
import type { Asker } from "../../security/lookups";
import type { DeviceRef } from "../../store/devices";
import { type Audience, hasAnswered } from "./gate";

export const KB = 1024;

/** New content stops here, so that it can still be edited and erased. */
export const SHARE_FOR_CONTENT = 0.8;

/** What becomes of a message that has reached a phone. */
const REPORTS: readonly string[] = [EMsgTypes.delivery, EMsgTypes.messageNotDelivered];
/** Phones send these by themselves. Others can make them send many, and mustn't silence their owners by that. */
const AUTOMATIC = [...REPORTS, EGroupTypes.DELIVERY, EMsgTypes.userPrivacy];
const SHARE_FOR_AUTOMATIC = 0.5;

const TAKING_AWAY: readonly string[] = [
  EMsgTypes.deleteMessages,
  EMsgTypes.deleteMessageForMe,
  EMsgTypes.conversationDeleted,
];
/** People can still take something back when they have no space left for anything else. But not without end. */
export const SHARE_WITH_FAREWELLS = 1.25;

/** The part of a sender's space that messages of this type may fill. */
export function shareFor(type: string): number {
  if (AUTOMATIC.includes(type)) return SHARE_FOR_AUTOMATIC;
  if (TAKING_AWAY.includes(type)) return SHARE_WITH_FAREWELLS;
  return hasTrait(type, "content") ? SHARE_FOR_CONTENT : 1;
}

/** This much may wait for each receiver, whatever waits for others: people who never fetch theirs silence nobody. */
const RESERVE_KB = 64;
/** What is left of that in the fullest inbox: any number of people may write to one. */
const FEW_WORDS_KB = 4;
/** Of an account's space. Its own devices get a copy of all that it writes, and of what it erases. */
const RESERVE_FOR_OWN = 0.25;

/**
 * A full inbox takes so much more of its owner, and of those to whom he has written. A public link makes anybody his
 * friend, so all others have ever less of their reserve there: a thousand of them don't fill this.
 */
const EXTRA_FOR_ANSWERED = 0.25;

/** Of the space that all strangers share. The rest is for the first words of others. */
const SHARE_FOR_FEW = 0.75;
const FIRST_WORDS_KB = 16;

export type SizeLimit = "signalKb" | "noticeKb" | "textKb" | "listKb" | "ownNoticeKb";

export function sizeLimitOf(type: string): SizeLimit {
  if (hasTrait(type, "content") || type === EMsgTypes.editMessage) return "textKb";
  if (hasTrait(type, "amendment")) return "listKb";
  const isNotice = type === EMsgTypes.vemmoMeta || type === EMsgTypes.userPrivacy;
  return isNotice || hasTrait(type, "shown") ? "noticeKb" : "signalKb";
}

const WAITING_LIMITS = {
  self: "waitingKbFromAccount",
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

/** Puts off what somebody has to say while the disk is nearly full. */
export function leaveDiskToReaders({ store, settings }: Pick<Context, "store" | "settings">): void {
  if (!isLeftToReaders(store)) return;
  settings.reportFault("Taking in messages", new Error("The disk is almost full"));
  refuse("inbox_full", { isLasting: true });
}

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

/** Whether that much leaves something of the limit, or of this part of it. */
export const isBelow = (
  { limiter }: Pick<Context, "limiter">,
  name: LimitName,
  bytes: number,
  part: number,
): boolean => bytes < limiter.most(name) * KB * part;

type Stored = Pick<Context, "limiter" | "store">;

const limitsNow = ({ store }: Stored) =>
  isLeftToReaders(store)
    ? ({ ofAddress: "lastKbByAddress", amongMany: "lastKbAmongMany" } as const)
    : ({ ofAddress: "storedKbByAddress", amongMany: "storedKbAmongMany" } as const);

/**
 * Whether more may be stored for the sender's address today: whatever others cause to wait asks here. Past that, each account
 * there has a little of its own, of which this may take up `part`. `waiting` gives the bytes that wait of his.
 */
export function mayStore(
  context: Stored,
  { account, address }: Asker,
  waiting: () => number,
  part: number,
): boolean {
  const { limiter } = context;
  const { ofAddress, amongMany } = limitsNow(context);
  const isStored =
    limiter.hasLeft(ofAddress, address) ||
    isBelow(context, amongMany, waiting(), part) ||
    limiter.hasLeft(amongMany, account, part);
  if (!isStored) limiter.tell(ofAddress);
  return isStored;
}

export function countStored(context: Stored, { account, address }: Asker, kilobytes: number): void {
  const { limiter } = context;
  const { ofAddress, amongMany } = limitsNow(context);
  if (!limiter.hasLeft(ofAddress, address)) limiter.count(amongMany, account, kilobytes);
  limiter.count(ofAddress, address, kilobytes);
}

/**
 * The same for what waits for nobody, and of which an inbox says nothing. If it may be stored, it counts. `kilobytes` are
 * what the database takes for it.
 */
export function spendStored(context: Stored, sender: Asker, kilobytes: number): boolean {
  // Of the last of the disk, one long list could take up more than a hundred accounts may.
  const isLast = isLeftToReaders(context.store);
  const part = isLast ? 1 - kilobytes / context.limiter.most("lastKbAmongMany") : 1;
  const mayGo = mayStore(context, sender, () => Number.POSITIVE_INFINITY, part);
  if (mayGo) countStored(context, sender, kilobytes);
  return mayGo;
}

/** Whether what waits leaves room for more of this sender. `length` says how much waits for the account. */
export function hasRoom(
  { store, limiter }: Pick<Context, "store" | "limiter">,
  audience: Audience,
  part: number,
  length?: number,
): boolean {
  const { inbox } = store;
  const { sender, account, closeness } = audience;
  const perKb = part * KB;
  const waiting = inbox.bytesBetween(sender.account, account, isFromStranger(audience));
  const most = limiter.most(WAITING_LIMITS[closeness]) * perKb;
  if (waiting >= most) return false;
  const isOwn = closeness === "self";
  if (waiting < (isOwn ? most * RESERVE_FOR_OWN : FEW_WORDS_KB * perKb)) return true;

  const left = shareLeft({ limiter }, length ?? inbox.lengthFor(account));
  const withExtra = (left + EXTRA_FOR_ANSWERED) / (1 + EXTRA_FOR_ANSWERED);
  const isAnswered = hasAnswered(store, sender.account, account);
  const ofReserve = isAnswered ? 1 : Math.min(1, 1 + left / EXTRA_FOR_ANSWERED);
  if (waiting < RESERVE_KB * perKb * ofReserve) return true;
  // What others have sent to his laptop keeps nobody from taking something back.
  const isOwnFarewell = isOwn && part > 1;
  const share = isAnswered ? withExtra : left;
  return (
    waiting < most * (isOwnFarewell ? 1 : share) &&
    isBelow({ limiter }, "waitingKbFromAccount", inbox.bytesFrom(sender.account), part)
  );
}

/** The fuller the inbox, the less may wait there of each. So whoever fills it keeps no other from writing. */
const shareLeft = ({ limiter }: Pick<Context, "limiter">, length: number): number =>
  1 - length / limiter.most("waitingItems");

/**
 * The next item's size plays no part: a small one must not slip past a large one that was put off. Only among strangers
 * it tells who says a few first words, and who fills the room that is kept for them.
 */
export function hasSpace(
  context: Pick<Context, "store" | "limiter">,
  audience: Audience,
  part = 1,
  next?: object,
): boolean {
  const { inbox } = context.store;
  const { limiter } = context;
  const { sender, account } = audience;
  if (!hasRoom(context, audience, part) || !mayReach(context, audience)) return false;
  if (isFromStranger(audience)) {
    const waiting = inbox.bytesBetween(sender.account, account, true);
    const withNext = waiting + (next ? JSON.stringify(next).length : 0);
    const isFirst = withNext < FIRST_WORDS_KB * KB;
    const share = isFirst
      ? 1
      : Math.min(1, part) * SHARE_FOR_FEW * shareLeft(context, inbox.lengthFor(account));
    const mostOfAll = limiter.most("waitingKbFromAllStrangers") * KB * share;
    if (inbox.bytesFromStrangers(account) >= mostOfAll) return false;
    const mostOfNetwork = (mostOfAll * limiter.most("storedPercentByAddress")) / 100;
    if (inbox.bytesFromStrangersAt(networkOf(sender.address), account) >= mostOfNetwork) {
      limiter.tell("storedPercentByAddress");
      return false;
    }
  }
  return mayStore(context, sender, () => inbox.bytesFrom(sender.account), part);
}

/** Of the items for a device. While no more than this wait there, it is told who has its owner's messages. */
export const mostBeforeReports = ({ limiter }: Pick<Context, "limiter">): number =>
  limiter.most("waitingItems") / 100;

/** Those of a friend's devices that get a message of this type although its sender has no space left. */
export function takingReport(
  context: Pick<Context, "store" | "limiter">,
  audience: Audience,
  devices: readonly DeviceRef[],
  type: string,
): readonly DeviceRef[] {
  const { inbox } = context.store;
  const { sender } = audience;
  const ofSender = () => inbox.bytesFrom(sender.account);
  if (!REPORTS.includes(type) || isFromStranger(audience)) return [];
  if (!mayReach(context, audience) || !mayStore(context, sender, ofSender, SHARE_FOR_AUTOMATIC))
    return [];
  return devices.filter((device) => !inbox.hasMoreThan(mostBeforeReports(context), device));
}
