import { getUniqueMessageTime } from "@/core/clock";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { emitBubbleMessageTimerEvent } from "@/messaging/chats/settings";
import { assertSignedIn } from "@/messaging/friends/store";
import { flushChat } from "@/messaging/send/outbox";
import { addBubbleSetting } from "@/messaging/send/send";
import { tolerate } from "@/services/session/tolerate";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { messageFrom } from "@/wire/records/message";
import type { PairState } from "./state";

export async function changePairTimer(state: PairState, seconds: number): Promise<void> {
  const { chatId, me, peer } = state;
  // Without a chat there is nobody to tell yet: the first message takes the timer along.
  if (!(await dbService.getConversationsbyId(chatId, me))) return;
  const to = peer.person.userNumber;
  const created = String(getUniqueMessageTime());
  const selectedMessageType = seconds > 0 ? EMsgSendTypes.bubble : EMsgSendTypes.normal;
  const notice = messageFrom({
    conversationId: chatId,
    created,
    time: created,
    type: EMsgTypes.bubbleMessageSetting,
    messageType: EMsgSendTypes.normal,
    metaData: { selectedMessageType, bubbleDuration: seconds },
    user: me,
    isMine: true,
    renderTime: true,
    isMessageDelivered: true,
  });
  await dbService.addMessage(notice, { account: me });
  await dbService.updateConversationBubbleSetting(chatId, seconds, me);

  // News of a chat that the first message is still creating would be lost.
  if (!state.isChatExist)
    await tolerate("Sending what waits", flushChat({ account: me, chatId, to }));
  assertSignedIn(me);
  inBackground("Sending a timer notice", addBubbleSetting(notice, to));
  emitBubbleMessageTimerEvent({ chatId, bubbleMessageTimer: seconds }, peer.person);
}
