import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";

type Bubble = Pick<MessageRecord, "type" | "user" | "created" | "isViewOnce">;

const WIDE_GAP = 16;
const VIEW_ONCE_GAP = 2;
const LONGEST_PAUSE_IN_A_RUN_MS = 60_000;

/** Something that happened in the chat rather than something a person sent. */
export function isEventMessage({ type }: Pick<Bubble, "type">): boolean {
  return hasTrait(type, "event");
}

/** The gap in points between a message and its older neighbour. */
export function getMessageSpacing(message: Bubble, above: Bubble | undefined): number {
  if (!above) return WIDE_GAP;
  if (isEventMessage(message) && isEventMessage(above)) return 0;
  if (isEventMessage(message) || isEventMessage(above)) return WIDE_GAP;
  if (message.user !== above.user) return WIDE_GAP;
  return message.isViewOnce || above.isViewOnce ? VIEW_ONCE_GAP : 0;
}

/** Whether a bubble closes a run of one sender's, given its newer neighbour, and so has a tail. */
export function isLastInStack(message: Bubble, below: Bubble | undefined): boolean {
  if (!below || below.user !== message.user || isEventMessage(below)) return true;
  return Math.abs(Number(below.created) - Number(message.created)) > LONGEST_PAUSE_IN_A_RUN_MS;
}
