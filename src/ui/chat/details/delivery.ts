import { type TextKey, translateText } from "@/core/texts";
import { returnTimeFormat } from "@/services/texts/timeLabels";
import type { MessageRecord } from "@/wire/records/message";
import type { Marks } from "../message/deliveryMarks";

export interface DeliveryStep {
  label: TextKey;
  marks: Marks;
  /** Null while the step isn't reached, and once the delivery has failed. */
  time: number | null;
}

export function deliverySteps(message: MessageRecord): DeliveryStep[] {
  const isWell = message.isMessageDelivered && !message.isMediaDeliveryFailed;
  const unlessFailed = (time: number | null) => (isWell ? time : null);
  return [
    { label: "MARK_SENDING", marks: [true, false, false], time: Number(message.created) },
    { label: "MARK_SENT", marks: [true, true, false], time: unlessFailed(message.sentTime) },
    {
      label: "MARK_DELIVERED",
      marks: [true, true, true],
      time: unlessFailed(message.deliveredTime),
    },
  ];
}

/** The mark of one member of a group, from his latest report. */
export function memberStatus(report: string | null, hasDeliveryFailed: boolean) {
  if (report === "pendingDownloads") return "delivered";
  if (!hasDeliveryFailed) return "sent";
  return report === "sent" || report === "remainingDeliveredTo" ? "failed" : "delivered";
}

export function stepTimeLabel(time: number): string {
  const day = returnTimeFormat(time, true);
  const gap = day === translateText("TODAY") ? "  " : " ";
  return day + gap + returnTimeFormat(time, false, true);
}
