/** How a screen sends a medium. It is stored at once, with or without a connection. */
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { createKeyedQueue } from "@/core/async/serial";
import { inBackground, logFailure } from "@/core/debugLog";
import {
  type ErasedSince,
  hasGone,
  unlessErased,
  watchErasures,
  whileStoring,
} from "@/core/erasedSince";
import { resolveMediaPath } from "@/core/media/mediaPaths";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { groupByChat } from "@/db/messages/groupByChat";
import { device } from "@/device";
import { TransferError } from "@/device/transfer/types";
import { partnerInChat } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import type { TypeWith } from "@/wire/messageTypes";
import type { MediaMetaData, MessageMetaData, MessageRecord } from "@/wire/records/message";
import { explainTransfer, isToBeExplained } from "../files/failures";
import {
  contentWith,
  endingOf,
  type LooseFiles,
  unlessGone,
  withLooseFiles,
} from "../files/localFiles";
import { noteCopies } from "../files/video";
import { ensureLocalConversation } from "../outbox/establish";
import { sendInOrder } from "../outbox/queue";
import { ownMessage } from "../send/ownMessage";
import type { StoredText } from "../send/text";
import { findUploadServer } from "./probe";

export interface MediaToSend {
  /** Of a pair, a group or the note to self. */
  chatId: string;
  type: TypeWith<"uploaded">;
  /**
   * One file, or those of an album. A file in the media folder becomes the message's own and is
   * deleted with it, unless `isShared`. Any other file is copied there, and so is a blob.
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
  /** Seconds that the message lives once it has been seen; a video lives `videoLength` longer. */
  disappearsAfter?: number | undefined;
  videoLength?: number | undefined;
  /** The key of a companion app's file. */
  vemmoMeta?: string | undefined;
  /** Called with the message's `created`, right before the message is there. */
  onStoring?: ((created: string) => void) | undefined;
  /** From `watchErasures`, for a message that was begun earlier. */
  isErased?: ErasedSince | undefined;
}

const inTurn = createKeyedQueue();

/** The row, but for its files. */
function recordOf(media: MediaToSend, account: string): MessageRecord {
  const { chatId, type, text = "", allowDownload = false, viewOnce = false } = media;
  const { disappearsAfter = 0, videoLength = 0, metaData } = media;
  // The first two would tell the server where a forwarded file lay, and only a document goes by its name.
  const { thumbPath, originalMediaPath, fileName, fileType, ...rest } = media.imageMetaData ?? {};
  const facts = type === EMsgTypes.file ? { ...rest, fileName, fileType } : rest;
  const partner = partnerInChat(chatId, account);
  const created = String(getUniqueMessageTime());
  const disappears = disappearsAfter > 0;
  const details =
    type === EMsgTypes.file ? facts : { voiceDuration: facts.voiceDuration, viewOnce };
  return ownMessage({
    account,
    chatId,
    created,
    type,
    content: JSON.stringify({ path: "", text }),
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
  });
}

type Drafted = readonly [MessageRecord, MediaToSend];

const draft = (all: readonly MediaToSend[], account: string): Drafted[] =>
  all.map((media) => [recordOf(media, account), media]);

/** A clock that was set back may give the id of an earlier message, whose file the new one would replace. */
async function withFreeIds(
  drafted: readonly Drafted[],
  account: string,
): Promise<readonly Drafted[]> {
  const read = ([record]: Drafted) => dbService.getMessagebyCreated(record, account);
  const taken = await Promise.all(drafted.map(read));
  if (!taken.some(Boolean)) return drafted;
  const all = drafted.map(([, media]) => media);
  return withFreeIds(draft(all, account), account);
}

interface Placed {
  given: string | Blob;
  path: string;
}

/** The places for the message's files. A file in the media folder may stay where it is. */
function placesFor([record, { paths, isShared }]: Drafted, loose: LooseFiles): Promise<Placed[]> {
  const placed = async (given: string | Blob) => {
    const inPlace = typeof given === "string" && !isShared && resolveMediaPath(given);
    return { given, path: inPlace || (await loose.name(endingOf(record))) };
  };
  return Promise.all(paths.map(placed));
}

/** What a browser says of a picked file that has since been removed, or changed. */
const LOST = ["NotFoundError", "NotReadableError"];

async function writePicked(path: string, picked: Blob): Promise<void> {
  try {
    await device.files.write(path, picked);
  } catch (cause) {
    const isLost = cause instanceof DOMException && LOST.includes(cause.name);
    throw isLost ? new TransferError("missing", { cause }) : cause;
  }
}

async function fill({ given, path }: Placed): Promise<void> {
  if (typeof given !== "string") return writePicked(path, given);
  const source = resolveMediaPath(given) ?? given;
  if (source !== path) await unlessGone(source, device.files.copy(source, path));
}

/**
 * Begins the chats that aren't here yet. Gives those whose files stay on this phone: a note to self is uploaded only for the
 * account's other devices.
 */
async function beginChats(drafted: readonly Drafted[], account: string): Promise<Set<string>> {
  const kept = new Set<string>();
  const ofEachChat = new Map(drafted.map(([, media]) => [media.chatId, media]));
  for (const [chatId, { isErased }] of ofEachChat) {
    if (await hasGone(isErased)) continue;
    const partner = partnerInChat(chatId, account);
    if (partner) await ensureLocalConversation(partner, account, isErased);
    if (partner === account && (await dbService.isOnlyDevice(account))) kept.add(chatId);
  }
  return kept;
}

function noteVideoCopies(placed: readonly Placed[]): void {
  for (const source of new Set(placed.map(({ given }) => given))) {
    noteCopies(placed.flatMap(({ given, path }) => (given === source ? path : [])));
  }
}

/** Once its chat has been erased, a message goes with that, as though it had been stored already. */
const isLeft = ({ isErased }: MediaToSend): boolean => isErased?.() !== true;

/** Erasures of their chats that are still being tried. */
const isInDoubt = (all: readonly MediaToSend[]) => () =>
  all.map(({ isErased }) => isErased?.()).find((answer) => typeof answer === "object") ?? false;

async function storeAll(given: readonly Drafted[], account: string): Promise<MessageRecord[]> {
  const drafted = await withFreeIds(given, account);
  return withLooseFiles(drafted[0]?.[0].type ?? "", async (loose) => {
    const placed = await dbService.inOneCommit(() =>
      Promise.all(drafted.map((draft) => placesFor(draft, loose))),
    );
    for (const file of placed.flat()) await fill(file);

    const kept = await beginChats(drafted, account);
    const all = drafted.map(([record, media], place) => {
      const paths = (placed[place] ?? []).map(({ path }) => path);
      const isDone = kept.has(media.chatId);
      const content = contentWith(record, paths);
      const message = { ...record, content, isMediaUploaded: isDone, isMsgSent: isDone };
      return { media, paths, message };
    });
    await unlessErased(isInDoubt(given.map(([, media]) => media)), async () => {
      const left = all.filter(({ media }) => isLeft(media));
      for (const { media, message } of left) media.onStoring?.(message.created);
      const messages = left.map(({ message }) => message);
      const byChat = groupByChat(messages, ({ conversationId }) => conversationId);
      // In one commit, so no kill leaves a row without its file, a file without its row, or only some
      // of the messages.
      await dbService.inOneCommit(() =>
        Promise.all([
          loose.keep(left.flatMap(({ paths }) => paths)),
          ...Object.values(byChat).map((ofChat) => dbService.addMessages(ofChat, { account })),
        ]),
      );
      if (messages[0]?.type === EMsgTypes.video) noteVideoCopies(placed.flat());
    });
    return all.map(({ message }) => message);
  });
}

/** One chat's files leave in the order of asking. Copies for several take long, and hold up none. */
function storeInTurn(drafted: readonly Drafted[], account: string): Promise<MessageRecord[]> {
  const store = () => storeAll(drafted, account);
  const [only = "", ...others] = new Set(drafted.map(([{ conversationId }]) => conversationId));
  return others.length > 0 ? store() : inTurn(only, store);
}

/**
 * Uploads and sends a stored row, even one whose upload has failed. Resolves with whether it was
 * sent. Tells the person of failures that he can mend; any other shows on the row.
 */
export async function retryUpload(message: MessageRecord): Promise<boolean> {
  try {
    const route = { account: message.user, chatId: message.conversationId };
    await sendInOrder(route, message);
    return true;
  } catch (error) {
    logFailure("Sending a file", error);
    // In the empty app that a decoy PIN opens nobody has sent anything.
    if (isToBeExplained(error) && !isConcealing()) alertService.show(explainTransfer(error));
    return false;
  }
}

/**
 * Stores messages of one type, in any chats, all of them or none, and sends them in this order.
 * Resolves as soon as they are stored, and rejects only when they are not. What is for a chat that is erased meanwhile
 * goes with it, as with `sendText`. Another account may have signed in since this one has begun them.
 */
export async function sendAllMedia(
  all: readonly MediaToSend[],
  account = requireCurrentUser(),
): Promise<StoredText[]> {
  if (all.some(({ paths }) => paths.length === 0)) throw new Error("There is nothing to send");
  if (all.length === 0) return [];
  const begun = all.map((media) => {
    const isErased = watchErasures(account, media.chatId);
    return { ...media, isErased: () => isErased() || (media.isErased?.() ?? false) };
  });
  const drafted = draft(begun, account);
  // These two steps take as long as storing the file, and the upload would wait for them.
  device.transfers.getReady();
  inBackground("Looking for the upload server", findUploadServer());
  const chatIds = all.map(({ chatId }) => chatId);
  const storing = whileStoring(account, chatIds, () => storeInTurn(drafted, account));
  const messages = await storing.catch(async (error: unknown) => {
    const gone = await Promise.all(begun.map(({ isErased }) => hasGone(isErased)));
    if (gone.includes(false)) throw error;
    // The erasure has taken the files, too.
    return drafted.map(([record]) => record);
  });
  return messages.map((message) => ({ message, sent: retryUpload(message) }));
}

/** `sendAllMedia` for a single message. */
export async function sendMedia(media: MediaToSend): Promise<StoredText> {
  const [stored] = await sendAllMedia([media]);
  if (!stored) throw new Error("The message was not stored");
  return stored;
}
