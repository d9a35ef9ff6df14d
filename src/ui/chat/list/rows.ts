/*
 * Turns messages into the rows of the list and leaves out types that aren't shown. A row follows
 * from its message and the nearest shown one on either side. Neighbours count only within the same
 * local day, so runs end at midnight.
 */
import { getMessageSpacing, isEventMessage, isLastInStack } from "@/core/helpers/bubbles";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";

const GAP_SHARE_IN_GROUPS = 0.3;

/** A message, and all that its neighbours decide about it. */
export interface Row extends BubbleProps {
  gap: number;
  opensDay: boolean;
  showsSender: boolean;
}

const dayOf = ({ time }: MessageRecord) => new Date(Number(time)).setHours(0, 0, 0, 0);

/** Oldest first, as they are drawn. */
export function rowsOf(newestFirst: readonly MessageRecord[], isGroup = false): Row[] {
  // Filtered before neighbours are looked up, so a message that isn't drawn can't part two that
  // are.
  const messages = newestFirst.filter(({ type }) => hasTrait(type, "shown")).toReversed();
  const days = messages.map(dayOf);
  return messages.map((message, index) => {
    // Past either end of the list there is no day to match, so this gives undefined there too.
    const onSameDay = (other: number) =>
      days[other] === days[index] ? messages[other] : undefined;
    const above = onSameDay(index - 1);
    const gap = getMessageSpacing(message, above);
    const continuesSender = above?.user === message.user && hasTrait(above.type, "content");
    return {
      message,
      // Under the day's name the first message needs the whole gap.
      gap: isGroup && above ? Math.round(gap * GAP_SHARE_IN_GROUPS) : gap,
      opensDay: !above && message.type !== EMsgTypes.marketing,
      showsSender:
        isGroup && !message.isMine && hasTrait(message.type, "content") && !continuesSender,
      isFirstInRun: !above || isEventMessage(above) || isLastInStack(above, message),
      showArrow: isLastInStack(message, onSameDay(index + 1)),
    };
  });
}
