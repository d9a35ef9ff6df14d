/** Each kind of content, from the form in which it travels to the row that is stored. */
import { isChatInSight } from "@/core/chats/chatInSight";
import { dbService } from "@/db";
import { device } from "@/device";
import { deriveFileKey } from "@/device/transfer/fileKey";
import { isMemberOf } from "@/wire/enumeration";
import { EStickerExtension } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import { mediaPathsOf } from "@/wire/records/message";
import { writtenAt } from "@/wire/time";
import { draftOf } from "../../arrivals/draft";
import type { Decoder, Decrypted, Incoming } from "../../arrivals/incoming";
import { namesOnlyRemoteFiles } from "../../arrivals/safety";
import { locate } from "../../media/address";
import { fileNamedBy } from "../../stickers/address";

/** The one text that travels in the clear. */
const ADDED = "added";

const isKnown = ({ message, account }: Incoming) => dbService.isMessageKnown(message, account);

const decrypt = ({ source, message }: Incoming) => source.decrypt(message);

export const decodeText: Decoder = async (incoming) => {
  if (incoming.message.content === ADDED) return draftOf(incoming, ADDED);
  const opened = await decrypt(incoming);
  return opened ? draftOf(incoming, opened.text) : "unreadable";
};

/** Empty for a companion app's file, whose key follows by itself. */
async function fileKeyIn(type: string, { text, key }: Decrypted): Promise<string> {
  const [address = ""] = mediaPathsOf({ type, content: text });
  const { salt } = locate(address) ?? {};
  return key && salt ? deriveFileKey(key, salt) : "";
}

export const decodeMedia: Decoder = async (incoming) => {
  const { type } = incoming.message;
  // A single medium that is sent again may bring a new address, so it always goes on.
  const stored = await dbService.getMessagebyCreated(incoming.message, incoming.account);
  if (stored && !stored.isDecryptionFailed && !hasTrait(stored.type, "oneFile")) {
    return stored.isMediaDownloaded || stored.isMsgDeleted ? "known" : "awaitingDownload";
  }

  // The chat on screen fetches the file as soon as it draws the bubble.
  if (isChatInSight(incoming.chatId)) device.transfers.getReady();
  const opened = await decrypt(incoming);
  if (!opened || !namesOnlyRemoteFiles(type, opened.text)) return "unreadable";
  const draft = draftOf(incoming, opened.text);
  const allowDownload = !incoming.isOwnCopy && draft.metaData?.allowDownload === true;
  const mediaHash = await fileKeyIn(type, opened);
  return { ...draft, isMediaDownloaded: false, mediaHash, allowDownload };
};

function cardDecoder(accepts: (content: string) => boolean | Promise<boolean>): Decoder {
  return async (incoming) => {
    if (await isKnown(incoming)) return "known";
    const opened = await decrypt(incoming);
    return opened && (await accepts(opened.text)) ? draftOf(incoming, opened.text) : "unreadable";
  };
}

/** A contact or a group. It may name anybody or nobody, so the server is asked once it is pressed. */
export const decodeCard = cardDecoder(() => true);

/**
 * A sticker is fetched without being asked for. Under another sticker's name it would replace that
 * one in the picker.
 */
function isSafeSticker(content: string): boolean {
  const { stickerName, extenshion, stickerUrl } = recordFrom(content);
  if (!isMemberOf(EStickerExtension, extenshion) || typeof stickerUrl !== "string") return false;
  return fileNamedBy(stickerUrl)?.toLowerCase() === `${stickerName}${extenshion}`.toLowerCase();
}

export const decodeSticker = cardDecoder(isSafeSticker);

/** Notices carry no ciphertext. */
export const decodeNotice: Decoder = async (incoming) => {
  const { message } = incoming;
  if (await isKnown(incoming)) return "known";
  const time = String(writtenAt(message));
  return { ...draftOf(incoming, message.content), time, isMsgSent: true };
};
