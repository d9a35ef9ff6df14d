import { currentUserNumber } from "@/core/account";
import { bubbleTimerChannel } from "@/core/channels";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { dbService } from "@/db";
import { EConvoType, EMsgSendTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import {
  idsByAuthor,
  type MessageKey,
  type MessageRecord,
  metaDataFrom,
} from "@/wire/records/message";
import { sideOf } from "../../arrivals/draft";
import type { MessageHandler } from "../../arrivals/incoming";
import { clearUpAfter } from "../../chats/clearUp";

/** For how many seconds messages are to live. Nothing when somebody has sent what is no such number. */
export function timerFrom(value: unknown): number | undefined {
  const seconds = Number(textFrom(value) || Number.NaN);
  return Number.isSafeInteger(seconds) && seconds >= 0 ? seconds : undefined;
}

async function isTimerHeld(chatId: string, account: string): Promise<boolean> {
  const held = await dbService.getHeldSettings(chatId, account);
  return held.includes(EConvoType.UPDATE_BUBBLE_TIMER);
}

/** The partner changed for how long the chat's messages live, or the account did on another device. */
export const processBubbleMessageSettingMsg: MessageHandler = async (incoming) => {
  const { message, chatId, account, road, isOwnCopy } = incoming;
  const metaData = metaDataFrom(message.metaData);
  const seconds = timerFrom(metaData.bubbleDuration);
  if (seconds === undefined) return "done";

  // A notice that had waited may have been overruled since, and the chat has come with the timer
  // that holds. The same goes for a notice that comes behind a later choice made here. The
  // account's own choices the server tells by itself. But while an earlier choice made here waits
  // behind a text, nothing of that changes the chat.
  const last = await dbService.getLastTimerNotice(chatId, account);
  const isOverruled = Number(last?.created ?? 0) > Number(message.created);
  const isTold = (road === "batch" || isOwnCopy) && !(await isTimerHeld(chatId, account));
  const isNews = !isTold && !isOverruled;
  if (isNews) await dbService.updateConversationBubbleSetting(chatId, seconds, account);
  await dbService.addMessage(
    {
      conversationId: chatId,
      created: message.created,
      time: message.time || message.created,
      type: message.type,
      messageType: EMsgSendTypes.normal,
      content: "",
      metaData,
      user: message.user,
      renderTime: true,
      ...sideOf(isOwnCopy),
    },
    { account },
  );
  if (isNews) emitLocalEvent(bubbleTimerChannel(chatId), seconds);
  return "done";
};

/** Deletes messages whose time has run out. Their files go behind it. Never rejects. */
export async function clearExpiredBubbleMessagesForChat(
  chatId: string,
  messages: readonly MessageKey[],
  account = currentUserNumber(),
): Promise<void> {
  if (!chatId || messages.length === 0) return;
  try {
    const deleted: MessageRecord[] = [];
    for (const { author, createds } of idsByAuthor(messages)) {
      const expired = [chatId, createds, account, author] as const;
      deleted.push(...(await dbService.getAnddeleteMessagesByArrayIds(...expired)));
    }
    await clearUpAfter(deleted, { chatId, account });
  } catch (error) {
    logFailure("Deleting expired messages", error);
  }
}
