import { inBackground } from "@/core/debugLog";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { messageFrom } from "@/wire/records/message";
import { emitBubbleMessageTimerEvent } from "../chats/settings";
import { partnerOf } from "../outbox/pairSealer";
import { commitAndTellChat, lastToLeave } from "../outbox/queue";
import type { Route } from "../outbox/sealer";
import { addBubbleSetting } from "./send";

/** Sets for how many seconds a pair's new messages live, with a notice on both sides. */
export async function setChatTimer(route: Route, seconds: number): Promise<void> {
  const { account, chatId } = route;
  const to = partnerOf(route);
  const created = String(getUniqueMessageTime());
  const selectedMessageType = seconds > 0 ? EMsgSendTypes.bubble : EMsgSendTypes.normal;
  const notice = messageFrom({
    conversationId: chatId,
    created,
    time: created,
    type: EMsgTypes.bubbleMessageSetting,
    messageType: EMsgSendTypes.normal,
    metaData: { selectedMessageType, bubbleDuration: seconds },
    user: account,
    isMine: true,
    renderTime: true,
    isMessageDelivered: true,
  });
  const about = await lastToLeave(chatId);
  await commitAndTellChat(route, {
    change: () =>
      Promise.all([
        dbService.addMessage(notice, { account }),
        dbService.updateConversationBubbleSetting(chatId, seconds, account),
      ]),
    tell() {
      inBackground("Sending a timer notice", addBubbleSetting(notice, to));
      const choice = { chatId, bubbleMessageTimer: seconds, timerChosenAt: created };
      emitBubbleMessageTimerEvent(choice, { userNumber: to });
    },
    about,
  });
}
