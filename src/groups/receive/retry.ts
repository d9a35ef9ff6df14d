/*
 * Gives stored messages that couldn't be decrypted another try, chat by chat. The rows are turned
 * back into arrivals and sent through the same intake as new messages, in the chat's order.
 * Whatever still fails afterwards is asked for again.
 */
import { currentUserNumber } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import { arrivalOf } from "@/messaging/arrivals/arrival";
import type { Arrival } from "@/messaging/arrivals/incoming";
import { inChatOrder } from "@/messaging/arrivals/order";
import { takeInChat } from "@/messaging/receive/chatIntake";
import type { MessageRecord } from "@/wire/records/message";
import { wireMessageShape } from "@/wire/socket/chatConfig";
import { askAgain } from "../send/resending";
import { groupSource } from "./source";

function arrivalsOf(rows: readonly MessageRecord[], account: string): Arrival[] {
  return rows.flatMap((row) => {
    const message = wireMessageShape.parse({ ...row, id: row.created });
    const chatId = row.conversationId;
    // A row that yields no arrival becomes an empty list, which flatMap drops.
    return arrivalOf(message, { author: row.user, chatId, account }) ?? [];
  });
}

/** Takes stored ciphertext in once more. The server has long let go of it. */
async function takeInAgain(
  chatId: string,
  rows: readonly MessageRecord[],
  account: string,
): Promise<void> {
  // The empty acknowledge must follow the spread, or the source's own would replace it.
  const source = { ...groupSource(chatId, account), acknowledge() {} };
  const chat = { chatId, account, arrivals: arrivalsOf(rows, account) };
  await inChatOrder(chatId, () =>
    takeInChat({ ...chat, findSource: async () => source, isSequel: true }, "batch"),
  );
}

async function retryChat(
  chatId: string,
  unread: readonly MessageRecord[],
  account: string,
): Promise<void> {
  const ofChat = ({ conversationId }: MessageRecord) => conversationId === chatId;
  await takeInAgain(chatId, unread.filter(ofChat), account);
  // The failures are read afresh, because the intake may have opened some. Of five unread rows
  // with three now opened, only two are asked for.
  const left = await dbService.getDecryptionFailureMessages();
  await askAgain(left.filter(ofChat), account);
}

/** Opens what no key opened when it came, and asks its authors for the rest. */
export async function retryUnread(account: string): Promise<void> {
  const unread = await dbService.getDecryptionFailureMessages();
  // The set gives each chat one round, however many unread rows it has.
  for (const chatId of new Set(unread.map(({ conversationId }) => conversationId))) {
    // Checked before each chat, as the account may change while an earlier one is being worked on.
    if (currentUserNumber() !== account) return;
    await tolerate("Opening a group's unread messages", retryChat(chatId, unread, account));
  }
}
