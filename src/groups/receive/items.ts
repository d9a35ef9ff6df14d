import type { WireMessage } from "@/wire/socket/chatConfig";
import { type GroupMessage, groupMessageShape } from "@/wire/socket/groups";

/** The part of a message that only groups have. */
export function asGroupMessage(message: WireMessage): GroupMessage {
  return groupMessageShape.parse({ ...message, groupId: message.conversationId });
}
