import { dbService } from "@/db";
import type { MessageHandler } from "@/messaging/arrivals/incoming";
import { markSent } from "@/messaging/outbox/handOver";
import { userNumbersFrom } from "@/wire/fields";
import { unwrapJson } from "@/wire/json";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { deliveryReportShape } from "@/wire/socket/groups";
import { checked } from "@/wire/socket/shapes";
import { writtenAt } from "@/wire/time";
import { whoReports } from "../record/groups";

/** What came back from a backup as not delivered may have left before. */
async function followArrived(chatId: string, createds: readonly string[], account: string) {
  for (const row of await dbService.getFailedUnsent(chatId, createds, account)) {
    await markSent(row, account);
    await dbService.updateIsMessageDeliveredOnResend(row, account);
  }
}

/** Notes that a member has these own messages, and nothing of them left to fetch. */
export const noteDelivery: MessageHandler = async ({ message, chatId, account }) => {
  const content = checked(deliveryReportShape, unwrapJson(message.content));
  if (!content) return "done";
  await dbService.addDeliveryStatus({ chatId, created: message.created, content });
  const group = await dbService.getConversationsbyId(chatId, account);
  const members = group?.chatContainIDs ?? [];
  // This phone isn't told when strangers begin to hide their reports, so the message names them.
  const present = content.silent
    ? members.filter((member) => member !== account && !content.silent?.includes(member))
    : whoReports(members, account);
  const at = writtenAt(message);
  await followArrived(chatId, content.created, account);
  await dbService.markDeliveredToAll(chatId, content.created, { present, at, account });
  return "done";
};

/**
 * A message from another own device says who has yet to get it. The reports of these members
 * follow.
 */
export async function noteAwaited(
  chatId: string,
  copies: readonly WireMessage[],
  account: string,
): Promise<void> {
  const awaited = copies.map(({ created, remainingDeliveredTo }) => ({
    created,
    members: userNumbersFrom(remainingDeliveredTo).filter((member) => member !== account),
  }));
  await dbService.addAwaitedReports(
    chatId,
    awaited.filter(({ members }) => members.length > 0),
  );
}
