import { EMsgTypes } from "@/wire/enums";
import type { ChatLockMaps } from "@/wire/records/conversation";
import { type Channel, channel } from "../events";

/** A family of channels, one for each chat or message. */
function channelsNamed<Payload = void>(prefix: string): (id: string) => Channel<Payload> {
  return (id) => channel(prefix + id);
}

export const DELETED_CHAT_PREFIX = "DELETE_SINGLE_CHAT_";

export interface MediaProgress {
  mediaProgress: number;
  compressionProgress?: number;
  isCompressing?: boolean;
}

/** A word for what changed in the chat, or nothing for "look again". */
export type ChatUpdate = string | null | undefined;

export const chatChannel = channelsNamed<ChatUpdate>("globalMessage_");
export const reloadChatChannel = channelsNamed("reoloadSingleChat_");
export const chatDeletedChannel = channelsNamed(DELETED_CHAT_PREFIX);
export const chatLockChannel = channelsNamed<ChatLockMaps>(`${EMsgTypes.chatLockOnSSMsg}_`);

export const messageChannel = channelsNamed<unknown>("message_");
export const mediaProgressChannel = channelsNamed<MediaProgress>("");
export const downloadProgressChannel = channelsNamed<MediaProgress>("downloadProgress_");
