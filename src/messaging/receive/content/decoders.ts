/** Each kind of content, from the form in which it travels to the row that is stored. */
import { inBackground, logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { userNumberFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import { isUserNumber } from "@/wire/numbers";
import type { MessageDraft } from "@/wire/records/message";
import { getFreindFromServerAndUpdateToDB, getFriendFromServer } from "../../friends/lookup";
import { decryptContent } from "../decrypt";
import { logCall } from "../effects/calls";
import type { Incoming } from "../incoming";
import { draftOf } from "./draft";
import { isSafeSticker, namesOnlyRemoteFiles } from "./safety";

export type Decoded =
  | MessageDraft
  | "unreadable"
  | "alreadyStored"
  /** Stored, but its file hasn't been fetched: the server is to keep it until then. */
  | "awaitingDownload";

/** Stores nothing of the message. Rejects when it may succeed another time. */
export type Decoder = (incoming: Incoming) => Promise<Decoded>;

/** The one text that travels in the clear. */
const ADDED = "added";

function findStored({ message, account }: Incoming) {
  return dbService.getMessagebyCreated(message, account);
}

export const decodeText: Decoder = async (incoming) => {
  if (incoming.message.content === ADDED) return draftOf(incoming, ADDED);
  const opened = await decryptContent(incoming);
  return opened ? draftOf(incoming, opened.text) : "unreadable";
};

export const decodeMedia: Decoder = async (incoming) => {
  const { type } = incoming.message;
  // A single medium that is sent again may bring a new address, so it always goes on.
  const stored = await findStored(incoming);
  if (stored && !hasTrait(stored.type, "oneFile")) {
    return stored.isMediaDownloaded || stored.isMsgDeleted ? "alreadyStored" : "awaitingDownload";
  }

  const opened = await decryptContent(incoming);
  if (!opened || !namesOnlyRemoteFiles(type, opened.text)) return "unreadable";
  const draft = draftOf(incoming, opened.text);
  const allowDownload = !incoming.isOwnCopy && draft.metaData?.allowDownload === true;
  return { ...draft, isMediaDownloaded: false, mediaHash: opened.key, allowDownload };
};

function cardDecoder(accepts: (content: string) => boolean | Promise<boolean>): Decoder {
  return async (incoming) => {
    if (await findStored(incoming)) return "alreadyStored";
    const opened = await decryptContent(incoming);
    return opened && (await accepts(opened.text)) ? draftOf(incoming, opened.text) : "unreadable";
  };
}

export const decodeGroupLink = cardDecoder(() => true);

export const decodeSticker = cardDecoder(isSafeSticker);

export const decodeContact = cardDecoder((content) => {
  const userNumber = userNumberFrom(recordFrom(content).userNumber);
  // The card is drawn again when its person has been fetched, so nothing waits for that.
  if (isUserNumber(userNumber)) {
    inBackground("Fetching a shared contact", getFreindFromServerAndUpdateToDB(userNumber));
  }
  return true;
});

export const decodeMissedCall: Decoder = async (incoming) => {
  const opened = await decryptContent(incoming);
  if (!opened || !(await logCall(incoming, recordFrom(opened.text)))) return "unreadable";
  return { ...draftOf(incoming, opened.text), created: incoming.message.time };
};

/** Notices carry no ciphertext. */
export const decodeNotice: Decoder = async (incoming) => {
  const { content, created } = incoming.message;
  if (await findStored(incoming)) return "alreadyStored";
  return { ...draftOf(incoming, content), time: created, isMsgSent: true };
};

/** Following a link or a code has just changed who is whose contact. */
export const decodeInvitation: Decoder = async (incoming) => {
  await getFriendFromServer(incoming.friend.userNumber, incoming.account).catch((error: unknown) =>
    logFailure("Fetching who sent an invitation", error),
  );
  return decodeNotice(incoming);
};
