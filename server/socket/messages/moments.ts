/** When something was written, chosen or erased, by which the newest word wins. Phones' clocks may be wrong. */
import { numberFrom } from "@/wire/fields";
import { boundedTime, isPlausible, writtenAt } from "@/wire/time";
import { refuse } from "../../refusal";
import { SECOND } from "../../time";

/** A message's own word on its time. */
export interface Dated {
  created: string;
  time?: unknown;
}

export const timeOf = ({ time, created }: Dated) => numberFrom(time) || numberFrom(created);

/** When a message that has been vouched for was written. */
export function writtenOf(message: Dated): number {
  return writtenAt({ created: message.created, time: String(timeOf(message)) });
}

/**
 * Up to when an erasure reaches. One that was dated ahead would swallow what others write meanwhile. And a
 * phone that hears of one stamps nothing before it any more, in whichever chat, so that its questions to
 * others would sort behind their answers.
 */
export function erasedUpTo(claimed: number): number {
  const now = Date.now();
  return Math.min(boundedTime(claimed, now), now + SECOND);
}

/** Ignores a stamp from when this server's clock ran ahead: it would hold for hours against all that follows. */
export const inForce = (stamp: number): number => (isPlausible(stamp, Date.now()) ? stamp : 0);

/** When something was chosen that others may set as well. Null if somebody has made a later choice. */
export function unlessOverruled(claimed = Number.POSITIVE_INFINITY, latest = 0): number | null {
  const chosenAt = Math.min(claimed, Date.now());
  return chosenAt < inForce(latest) ? null : chosenAt;
}

/**
 * The same for what an account settles alone. All phones go by the time that the first has noted, though its clock is a
 * little ahead, so that counts here too. Refuses an outdated choice, so that a device that was away takes over the
 * newer one.
 */
export function chosenLast(claimed = Date.now(), latest = 0): number {
  const chosenAt = boundedTime(claimed, Date.now());
  return chosenAt < inForce(latest) ? refuse("expired") : chosenAt;
}
