import { EScoketEvents } from "@/wire/enums";
import type { ConvoConfigEvent } from "@/wire/socket/convoConfig";
import { channel } from "../events";

/** What a member changed about a chat, for the screens. */
export const convoConfigChannel = channel<ConvoConfigEvent>(EScoketEvents.convoConfig);

export const chatChannels = {
  updateGroupinfoOnChatScreen: channel("updateGroupinfoOnChatScreen"),
  /** A disappearing message has got its deadline. */
  bubbleClockStarted: channel("bubbleClockStarted"),
  /** Something was erased, or may have been, so what found the phone full may be tried again. */
  roomMade: channel("roomMade"),
  /** The phone has another copy of the sticker catalogue. */
  stickersChanged: channel("stickersChanged"),
  /** For the stickers that play without end. */
  toggleStickerAnimation: channel<"PAUSE" | "PLAY">("toggleStickerAnimation"),
  MESSAGES_DELETED_FOR_EVERYONE: channel<{ chatId: string; ids: string[] }>(
    "MESSAGES_DELETED_FOR_EVERYONE",
  ),
};
