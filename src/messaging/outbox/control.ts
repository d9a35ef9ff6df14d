import { requireCurrentUser } from "@/core/account";
import { getUniqueMessageTime } from "@/core/time/clock";
import { socketService } from "@/transport";
import { EMsgSendTypes, EScoketEvents } from "@/wire/enums";
import { padNumber } from "@/wire/numbers";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { createChatID } from "../friends/lookup";
import { controlEnvelope } from "./envelope";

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

/** Kept until the server has it, through a lost connection and a restart. */
export function emitControlMessage({ to, ...fields }: ControlFields & { to: string }): void {
  const message = controlMessage({ ...fields, chatId: fields.chatId ?? createChatID(to) });
  socketService.emitSocketEvent(EScoketEvents.chatConfig, controlEnvelope(padNumber(to), message));
}
