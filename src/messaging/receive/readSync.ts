import { currentUserNumber } from "@/core/account";
import { socketService } from "@/transport";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";

/** Tells the account's other devices that a chat or group has been read up to a message. */
export function emitSeenMessageEvent(conversationId: string, lastCreated: string): void {
  const me = currentUserNumber();
  const mark = { type: EMsgTypes.messageSeen, from: me, to: me, conversationId, lastCreated };
  socketService.emitSocketEvent(EScoketEvents.chatConfig, mark);
}
