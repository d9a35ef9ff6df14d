import { getAccurateTime, getUniqueMessageTime } from "@/core/time/clock";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { isPlausible } from "@/wire/time";
import type { Arrival } from "./incoming";

/**
 * Ids and times are compared as text, so all must be as long as those of our days: a time of "9"
 * would come after them for ever. An id that the server makes for a notice in somebody's name ends
 * in ".5" (`idOfNote`).
 */
const MOMENT = /^\d{13}(\.5)?$/;

/** A time in the future would keep its message last, and out of every erasure's reach. */
function boundedMoment(time: string): string {
  return isPlausible(Number(time), getAccurateTime()) ? time : String(getUniqueMessageTime());
}

interface Vouched {
  author: string;
  chatId: string;
  account: string;
}

/** For a message whose author and chat the caller has made sure of. Null when it has no usable id. */
export function arrivalOf(
  given: WireMessage,
  { author, chatId, account }: Vouched,
): Arrival | null {
  const { created, time, bubbleMessageAddedTime: started } = given;
  if (!MOMENT.test(created)) return null;
  const message = {
    ...given,
    user: author,
    conversationId: chatId,
    time: boundedMoment(MOMENT.test(time) ? time : created),
    bubbleMessageAddedTime: MOMENT.test(started) ? boundedMoment(started) : "",
  };
  return { message, chatId, account, isOwnCopy: author === account };
}
