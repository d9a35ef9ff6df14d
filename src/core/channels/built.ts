import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { type Channel, channel } from "../events";

/** A family of channels, one for each chat or message. */
function channelsNamed<Payload = void>(prefix: string): (id: string) => Channel<Payload> {
  return (id) => channel(prefix + id);
}

export const DELETED_CHAT_PREFIX = "DELETE_SINGLE_CHAT_";

export const chatDeletedChannel = channelsNamed(DELETED_CHAT_PREFIX);
/** Carries the chat's new disappearing timer, in seconds. */
export const bubbleTimerChannel = channelsNamed<number>(EMsgTypes.bubbleMessageSetting);
export const incomingMessageChannel = channelsNamed("incomingMessageListner_");
export const allowCommunicationChannel = channelsNamed<unknown>("ALLOW_COMMUNICATION_");

export const resendButtonChannel = channelsNamed("resendButtonPress_");
export const messageEditedChannel = channelsNamed<MessageRecord>("onMessageEditEventAction_");

/** By user number. */
export const typingChannel = channelsNamed<{ from: string }>("typing_");
export const stopTypingChannel = channelsNamed<{ from: string }>("stopTyping_");
/** By the name of the server's presence event, whose argument it carries. */
export const presenceChannel = channelsNamed<unknown>("");
