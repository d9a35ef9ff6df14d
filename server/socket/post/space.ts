/** How large a message may be, and how much of one sender's may wait for one receiver. */
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { Context } from "../../context";
import type { Asker } from "../../security/lookups";
import type { Audience } from "./gate";

export const KB = 1024;

/** New content stops here, so that it can still be edited and erased. */
export const SHARE_FOR_CONTENT = 0.8;

/**
 * This much may wait for each receiver whatever waits for others, so that neither those who never
 * fetch nor a flooder at the same address can silence somebody.
 */
export const RESERVE_KB = 64;

/**
 * Of what may wait from one account. Once its address has stored enough for today, no more than this may: a flooder has
 * a thousand accounts, and each of them a thousand others to write to.
 */
export const SHARE_AMONG_MANY = 1 / 16;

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

const SHARES = {
  friend: "waitingKbFromFriend",
  stranger: "waitingKbFromStranger",
  blocked: "waitingKbFromBlocked",
} as const;

export const isFromStranger = ({ closeness }: Audience) =>
  closeness === "stranger" || closeness === "blocked";

const pairOf = ({ sender, account }: Audience) => `${sender.account} ${account}`;

/** Nobody sees what a changed app sends to somebody who has never answered, so it has an end. */
export const mayReach = ({ limiter }: Pick<Context, "limiter">, audience: Audience): boolean =>
  !isFromStranger(audience) ||
  (limiter.hasLeft("kbToStranger", pairOf(audience)) &&
    limiter.hasLeft("kbToStrangers", audience.sender.account));

/** Upon most items, the phone asks the server for the sender's record, and gets his small picture with it. */
export const LOOK_UP_KB = 16;

export function countReached(
  { limiter }: Pick<Context, "limiter">,
  audience: Audience,
  kilobytes: number,
): void {
  if (!isFromStranger(audience)) return;
  limiter.count("kbToStranger", pairOf(audience), kilobytes);
  limiter.count("kbToStrangers", audience.sender.account, kilobytes);
}

/** Whether his address may have more stored today, or he still may, since there is only a little of his. */
export function mayStore(
  { limiter }: Pick<Context, "limiter">,
  { address }: Asker,
  isLittle: () => boolean,
): boolean {
  const isStored = limiter.hasLeft("storedKbByAddress", address) || isLittle();
  if (!isStored) limiter.tell("storedKbByAddress");
  return isStored;
}

export function countStored(
  { limiter }: Pick<Context, "limiter">,
  { address }: Asker,
  kilobytes: number,
): void {
  limiter.count("storedKbByAddress", address, kilobytes);
}

/** The next item's size plays no part: a small one must not slip past a large one that was put off. */
export function hasSpace(
  { store: { inbox }, limiter }: Pick<Context, "store" | "limiter">,
  audience: Audience,
  forContent = false,
): boolean {
  const { sender, account, closeness } = audience;
  const perKb = forContent ? SHARE_FOR_CONTENT * KB : KB;
  const waiting = inbox.bytesBetween(sender.account, account, isFromStranger(audience));
  if (closeness !== "self" && waiting >= limiter.most(SHARES[closeness]) * perKb) return false;
  if (isFromStranger(audience)) {
    const share = waiting < FIRST_WORDS_KB * KB ? 1 : SHARE_FOR_FEW;
    const most = limiter.most("waitingKbFromAllStrangers") * perKb * share;
    if (!mayReach({ limiter }, audience) || inbox.bytesFromStrangers(account) >= most) return false;
  }
  const isLittle = waiting < RESERVE_KB * perKb;
  const fillsLessThan = (part: number) =>
    inbox.bytesFrom(sender.account) < limiter.most("waitingKbFromAccount") * perKb * part;
  const fits =
    isLittle || (inbox.lengthFor(account) < limiter.most("waitingItems") && fillsLessThan(1));
  return fits && mayStore({ limiter }, sender, () => isLittle && fillsLessThan(SHARE_AMONG_MANY));
}
