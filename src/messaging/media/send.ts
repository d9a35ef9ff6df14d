/** How a screen sends a medium. It is stored at once, with or without a connection. */
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { createKeyedQueue } from "@/core/async/serial";
import { inBackground, logFailure } from "@/core/debugLog";
import { resolveMediaPath } from "@/core/media/mediaPaths";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { partnerInChat } from "@/wire/chatId";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import type { TypeWith } from "@/wire/messageTypes";
import {
  type MediaMetaData,
  type MessageMetaData,
  type MessageRecord,
  messageFrom,
} from "@/wire/records/message";
import { ensureLocalConversation } from "../outbox/establish";
import { sendInOrder } from "../outbox/queue";
import type { StoredText } from "../send/text";
import { explainTransfer, isToBeExplained } from "./failures";
import { contentWith, endingOf, withLooseFiles } from "./localFiles";
import { findUploadServer } from "./probe";

export interface MediaToSend {
  /** Of a pair, a group or the note to self. */
  chatId: string;
  type: TypeWith<"uploaded">;
  /**
   * One file, or an album's. A file in the media folder becomes the message's own and goes with it,
   * unless `isShared`; any other is copied there, and so is a blob.
   */
  paths: readonly (string | Blob)[];
  /** Another message or chat needs these files too. */
  isShared?: boolean | undefined;
  /** The caption of a picture or a video. */
  text?: string | undefined;
  /** `width` and `height`; a document's `fileName` and `fileType`; a `voiceDuration`. */
  imageMetaData?: MediaMetaData | undefined;
  /** `replyingTo` and the like. Both records travel unencrypted. */
  metaData?: MessageMetaData | undefined;
  allowDownload?: boolean | undefined;
  viewOnce?: boolean | undefined;
  /** Seconds that it lives once it has been seen, and a video its `videoLength` longer. */
  disappearsAfter?: number | undefined;
  videoLength?: number | undefined;
  /** The key of a companion app's file. */
  vemmoMeta?: string | undefined;
}

const inTurn = createKeyedQueue();

/** The row, but for its files. */
function recordOf(media: MediaToSend, account: string): MessageRecord {
  const { chatId, type, text = "", allowDownload = false, viewOnce = false } = media;
  const { disappearsAfter = 0, videoLength = 0, metaData } = media;
  // These two would tell the server where a forwarded file lay.
  const { thumbPath, originalMediaPath, ...facts } = media.imageMetaData ?? {};
  const partner = partnerInChat(chatId, account);
  const created = String(getUniqueMessageTime());
  const disappears = disappearsAfter > 0;
  const details =
    type === EMsgTypes.file ? facts : { voiceDuration: facts.voiceDuration, viewOnce };
  return messageFrom({
    conversationId: chatId,
    created,
    time: created,
    type,
    content: JSON.stringify({ path: "", text }),
    user: account,
    messageType: disappears ? EMsgSendTypes.bubble : EMsgSendTypes.normal,
    duration: disappears ? disappearsAfter + (type === EMsgTypes.video ? videoLength : 0) : 0,
    bubbleMessageAddedTime: partner || disappears ? "" : created,
    metaData: {
      ...(!partner && { sender: account, receiver: account }),
      ...details,
      allowDownload,
      ...metaData,
    },
    imageMetaData: { ...facts, replyingTo: metaData?.replyingTo },
    vemmoMeta: media.vemmoMeta,
    isMine: true,
    renderTime: true,
  });
}

function store(record: MessageRecord, { paths, isShared }: MediaToSend): Promise<MessageRecord> {
  const { type, user: account, conversationId } = record;
  return withLooseFiles(type, async (loose) => {
    const owned: string[] = [];
    for (const given of paths) {
      const inPlace = typeof given === "string" ? resolveMediaPath(given) : undefined;
      const path = inPlace && !isShared ? inPlace : await loose.name(endingOf(record));
      if (typeof given !== "string") await device.files.write(path, given);
      else if (path !== inPlace) await device.files.copy(inPlace ?? given, path);
      owned.push(path);
    }
    const partner = partnerInChat(conversationId, account);
    if (partner) await ensureLocalConversation(partner, account);
    // A note goes up only for the account's other devices.
    const staysHere =
      partner === account && (await dbService.getUserDeviceInfo(account)).length < 2;
    const content = contentWith(record, owned);
    const message = { ...record, content, isMediaUploaded: staysHere, isMsgSent: staysHere };
    // No kill leaves a row without its file, nor a file without its row.
    await dbService.inOneCommit(() =>
      Promise.all([loose.keep(owned), dbService.addMessage(message, { account })]),
    );
    return message;
  });
}

/**
 * Uploads and sends a stored row, also one whose upload has failed. Resolves whether it went. What
 * its author can mend is said here; anything else the row shows.
 */
export async function retryUpload(message: MessageRecord): Promise<boolean> {
  try {
    const route = { account: message.user, chatId: message.conversationId };
    await sendInOrder(route, message, { isResend: !message.isMessageDelivered });
    return true;
  } catch (error) {
    logFailure("Sending a file", error);
    if (isToBeExplained(error)) alertService.show(explainTransfer(error));
    return false;
  }
}

/** Resolves as soon as the message is stored, and rejects only when it is not. */
export async function sendMedia(media: MediaToSend): Promise<StoredText> {
  if (media.paths.length === 0) throw new Error("There is nothing to send");
  const record = recordOf(media, requireCurrentUser());
  // Both take as long as storing the file, and the upload would wait for them.
  device.transfers.getReady();
  inBackground("Looking for the upload server", findUploadServer());
  const message = await inTurn(media.chatId, () => store(record, media));
  return { message, sent: retryUpload(message) };
}
