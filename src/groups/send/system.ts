import { getUniqueMessageTime } from "@/core/time/clock";
import { controlMessage } from "@/messaging/telling/controlMessage";
import { socketService } from "@/transport";
import { EGroupEvents, EGroupTypes } from "@/wire/enums";

/** A message that the server and the members' phones read, in the clear. */
export function systemMessage(
  groupId: string,
  type: string,
  content: string,
  created = String(getUniqueMessageTime()),
) {
  return {
    ...controlMessage({ type, chatId: groupId, content, created }),
    groupId,
    chatId: groupId,
  };
}

/** Tells the members something about their group, without a row of its own here. */
export function createUserUpdateMessage(type: EGroupTypes, content: string, groupId: string): void {
  socketService.emitSocketEvent(EGroupEvents.GROUP_CONFIG, {
    type: EGroupTypes.CREATE_MESSAGE,
    groupId,
    message: systemMessage(groupId, type, content),
  });
}
