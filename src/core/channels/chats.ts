import { channel } from "../events";

export const chatChannels = {
  updateChatsSorting: channel("updateChatsSorting"),
  MESSAGES_DELETED_FOR_EVERYONE: channel<{ chatId: string; ids: string[] }>(
    "MESSAGES_DELETED_FOR_EVERYONE",
  ),
  videoCompression: channel<unknown>("videoCompression"),
};
