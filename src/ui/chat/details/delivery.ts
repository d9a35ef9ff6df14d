import { hasFailedHere } from "@/core/media/failedHere";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { awaitsFirst } from "@/groups/standing";
import { returnTimeFormat } from "@/services/texts/timeLabels";
import type { MessageRecord } from "@/wire/records/message";
import { type Marks, marksOf } from "../message/deliveryMarks";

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

const isOnItsWay = (message: MessageRecord) =>
  !message.isMsgSent && marksOf(message, hasFailedHere(message))[0];

interface MemberDelivery {
  userNumber: string;
  status: string;
}

/** How far a group's message has come with each member. Before it has left, they are those who are to get it. */
export async function deliveryToMembers(message: MessageRecord): Promise<MemberDelivery[]> {
  if (message.isMsgSent) {
    const reports = await dbService.getMessageDeliveryStatus(message);
    return reports.map(({ userNumber, status }) => ({
      userNumber: userNumber ?? "",
      status: memberStatus(status, message.isMediaDeliveryFailed),
    }));
  }
  const group = await dbService.getConversationsbyId(message.conversationId);
  const others = group?.chatContainIDs.filter((member) => member !== message.user) ?? [];
  const status = isOnItsWay(message) ? "sending" : "failed";
  return others.map((userNumber) => ({ userNumber, status }));
}

/** Whether a group's message leaves only once somebody has joined. */
export async function waitsForFirst(message: MessageRecord): Promise<boolean> {
  const group = await dbService.getConversationsbyId(message.conversationId);
  return group !== null && isOnItsWay(message) && awaitsFirst(group);
}

export function stepTimeLabel(time: number): string {
  const day = returnTimeFormat(time, true);
  const gap = day === translateText("TODAY") ? "  " : " ";
  return day + gap + returnTimeFormat(time, false, true);
}
