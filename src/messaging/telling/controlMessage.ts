import { requireCurrentUser } from "@/core/account";
import { getUniqueMessageTime } from "@/core/time/clock";
import { EMsgSendTypes } from "@/wire/enums";
import type { WireMessage } from "@/wire/socket/chatConfig";

export interface ControlFields {
  type: string;
  /** Empty for a message to all friends. */
  chatId?: string;
  content?: string;
  /** The present by default, and never the same twice: the server keeps one item for each. */
  created?: string;
  cameWith?: string;
}

/** A message that tells the other phone of something, and is not encrypted. */
export function controlMessage({
  type,
  chatId = "",
  content = "",
  created = String(getUniqueMessageTime()),
  cameWith,
}: ControlFields): WireMessage {
  return {
    conversationId: chatId,
    content,
    bubbleMessageAddedTime: "",
    created,
    duration: "",
    imageMetaData: "",
    messageType: EMsgSendTypes.normal,
    id: created,
    time: created,
    type,
    user: requireCurrentUser(),
    ...(cameWith !== undefined && { cameWith }),
  };
}
