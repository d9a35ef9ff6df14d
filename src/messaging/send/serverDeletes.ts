import { createBufferedSocketEmitter, socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";

/** One collector for everybody, so that the deletes of a burst travel as one event. */
const bufferedDeleteEmitter = createBufferedSocketEmitter();

/** Lets the server drop this device's copy. Call it only once the message is safely stored. */
export function deleteMessageWithSocket(created: string, conversationId: string): void {
  bufferedDeleteEmitter({ id: created, conversationId });
}

export function deletePrivacyMessage(created: string): void {
  socketService.emitSocketEvent(EScoketEvents.DELETE_USER_PRIVACY, { messageId: created });
}
