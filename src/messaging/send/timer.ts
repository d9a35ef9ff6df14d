/*
 * Changes how long a pair's new messages live and tells the friend twice: by a notice that appears
 * in the chat and by an event that carries the setting. Both are handed to `commitWithNotice`
 * along with the database change.
 */
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { emitBubbleMessageTimerEvent } from "../chats/settings";
import { partnerOf } from "../outbox/pairSealer";
import { commitWithNotice } from "../outbox/queue";
import type { Route } from "../outbox/sealer";
import { ownMessage } from "./ownMessage";
import { addBubbleSetting } from "./send";

/** Sets for how many seconds a pair's new messages live, with a notice on both sides. */
export async function setChatTimer(route: Route, seconds: number): Promise<void> {
  const { account, chatId } = route;
  const to = partnerOf(route);
  // Zero turns the timer off: 30 gives `bubble`, 0 gives `normal`.
  const selectedMessageType = seconds > 0 ? EMsgSendTypes.bubble : EMsgSendTypes.normal;
  const notice = ownMessage({
    ...route,
    type: EMsgTypes.bubbleMessageSetting,
    metaData: { selectedMessageType, bubbleDuration: seconds },
    isMessageDelivered: true,
  });
  await commitWithNotice(route, notice, {
    change: () => dbService.updateConversationBubbleSetting(chatId, seconds, account),
    tell() {
      // Not waited for, so the event below goes out whatever becomes of the notice.
      inBackground("Sending a timer notice", addBubbleSetting(notice, to));
      // The notice's own time serves as the time of the choice.
      const choice = { chatId, bubbleMessageTimer: seconds, timerChosenAt: notice.created };
      emitBubbleMessageTimerEvent(choice, { userNumber: to });
    },
  });
}
