import { getUniqueMessageTime } from "@/core/time/clock";
import { controlMessage } from "@/messaging/telling/controlMessage";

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
