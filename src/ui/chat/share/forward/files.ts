/** Files pass through their preview, whose answer goes on to the media transfer. */

import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { mayShowChats, whenChatsMayShow } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { hasGone, watchErasures } from "@/core/erasedSince";
import { getFileExtension } from "@/core/helpers/files";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { device, type SharedFile } from "@/device";
import type { MediaToShare } from "@/messaging/engines";
import { mediaEngine } from "@/messaging/engines";
import { explainNoneSent, isToBeExplained } from "@/messaging/files/failures";
import { compressionWish } from "@/messaging/files/video";
import { getViewOnceUnsupportedChats } from "@/messaging/send/viewOnce";
import { withoutScheme } from "@/services/files/mediaFolder";
import { processing, refuse } from "@/services/pickers/choose";
import { readPhotos } from "@/services/pickers/photos";
import { readVideo } from "@/services/pickers/videos";
import { EMsgTypes } from "@/wire/enums";
import { asDocument, sendAsVoiceNote } from "../../media/documents/describe";
import { previewDocument } from "../../media/documents/open";
import type { Recipients } from "../../preview/offer";
import { previewImages, previewVideo } from "../../preview/open";
import { refusalOfVoice } from "../../session/voiceRefusal";
import { acceptRequestOf } from "../targets/acceptRequest";
import { targetToOpen, tellOfForwarding } from "../targets/openTarget";
import { refusalOf, takersAmong } from "../targets/refusal";
import { nameOfTarget, type Target } from "../targets/target";
import { timerOf } from "./texts";

const AUDIO_EXTENSIONS = [".mp3", ".m4a"];

const chatIdsOf = (targets: readonly Target[]) => targets.map(({ chatId }) => chatId);

/** The timer that a preview starts with: several chats have none in common. */
async function getShareBubbleDuration([only, ...others]: readonly Target[]): Promise<number> {
  return only && others.length === 0 ? timerOf(only) : 0;
}

async function getViewOnceRecipients(targets: readonly Target[]): Promise<Target[]> {
  const unable = await getViewOnceUnsupportedChats(chatIdsOf(targets));
  const names = targets.filter(({ chatId }) => unable.includes(chatId)).map(nameOfTarget);
  if (names.length > 0) {
    alertService.show(translateText("VIEW_ONCE_NOT_SUPPORTED_FOR_OLD_USERS", names.join(", ")));
  }
  return targets.filter(({ chatId }) => !unable.includes(chatId));
}

const refusalToListen = (target: Target) =>
  target.kind === "person" ? refusalOfVoice(target.friend) : undefined;

/** Somebody may have closed his chat while the preview was open. */
async function recipientsAmong(targets: readonly Target[], { type, viewOnce }: MediaToShare) {
  const takers = await takersAmong(targets, refusalOf);
  if (type === EMsgTypes.voice) return takersAmong(takers, refusalToListen);
  return viewOnce ? getViewOnceRecipients(takers) : takers;
}

/**
 * Tells of a failure itself. False when nothing was stored, unless that was for a chat which has been erased meanwhile:
 * nothing tells of that any more.
 */
async function handOver(targets: readonly Target[], media: MediaToShare): Promise<boolean> {
  const isSameAccount = watchAccount();
  const isErased = watchErasures(currentUserNumber(), onlyChatOf(targets));
  try {
    const recipients = await recipientsAmong(targets, media);
    if (recipients.length === 0) return false;
    // The engine opens that chat.
    const next = targetToOpen(recipients);
    const engine = await mediaEngine.load();
    const reached = await engine.sendMediaMessageToMultipleUsers(chatIdsOf(recipients), {
      ...media,
      isErased,
    });
    if (await hasGone(isErased)) return true;
    // Somebody may have blocked the account in this very moment, and was named as not taking messages.
    const takers = recipients.filter(({ chatId }) => reached.includes(chatId));
    takers.forEach(acceptRequestOf);
    if (!next && takers.length > 0) tellOfForwarding(takers, isSameAccount);
    return takers.length > 0;
  } catch (error) {
    if (await hasGone(isErased)) return true;
    const text = isToBeExplained(error)
      ? explainNoneSent(error)
      : translateText("SHARE_FILE_FAILED");
    alertFailure("Sharing a file", error, text);
    return false;
  }
}

async function openingFor(targets: readonly Target[]) {
  const to: Recipients = {
    kind: "chats",
    selectedItems: chatIdsOf(targets),
    selectedContactNames: targets.map(nameOfTarget),
  };
  return { to, bubbleDuration: await getShareBubbleDuration(targets) };
}

function onlyChatOf([only, ...others]: readonly Target[]): string | undefined {
  return others.length === 0 ? only?.chatId : undefined;
}

/** A stored file is read; what another app has handed over is at hand. */
const contentOf = async ({ filePath }: SharedFile) =>
  typeof filePath === "string" ? device.files.read(filePath) : filePath;

interface Preview {
  targets: readonly Target[];
  caption: string;
  fromChat: string | undefined;
  /** Stores what was chosen. The preview closes only after that was true. */
  deliver(media: MediaToShare): Promise<boolean>;
}

/** As the next two, it resolves once the preview has closed, or the person was told why there is none. */
async function previewSharedPhotos(
  files: readonly SharedFile[],
  { targets, deliver, ...words }: Preview,
): Promise<void> {
  const pictures = await processing("photos", () => Promise.all(files.map(contentOf)));
  const photos = pictures && (await readPhotos(pictures));
  if (!photos) return;
  await previewImages({
    ...(await openingFor(targets)),
    ...words,
    chatId: onlyChatOf(targets),
    image: photos,
    send({ image, allowDownload, viewOnce, bubbleDuration }, onStoring) {
      const sent = image.map(({ file, ...described }) => ({ ...described, path: file }));
      const choices = { allowDownload, viewOnce, bubbleDuration, onStoring };
      return deliver({ type: EMsgTypes.image, files: sent, ...choices });
    },
  });
}

async function previewSharedVideo(
  shared: SharedFile,
  { targets, deliver, ...words }: Preview,
): Promise<void> {
  if (isInCall()) return refuse("CANT_SEND_VIDEO_DURING_CALL");
  const file = await processing("video", () => contentOf(shared));
  const video = file && (await readVideo(file));
  if (!video) return;
  await previewVideo({
    ...(await openingFor(targets)),
    ...words,
    chatId: onlyChatOf(targets),
    image: video,
    send({ image, compressionQuality, ...choices }, onStoring) {
      const metaData = compressionWish(compressionQuality);
      const sent = [{ ...image, path: image.file }];
      return deliver({ ...choices, type: EMsgTypes.video, files: sent, metaData, onStoring });
    },
  });
}

/** A sound file goes as a voice note. */
async function previewSharedDocument(
  { filePath, fileName, wasVoiceNote, isVoiceAltered }: SharedFile,
  { targets, fromChat, deliver }: Preview,
): Promise<void> {
  const isStored = typeof filePath === "string";
  const file = isStored ? withoutScheme(filePath) : filePath;
  const fileType = getFileExtension(isStored ? filePath : fileName).toLowerCase();
  const document = { file, fileName, fileType, fromChat, wasVoiceNote, isVoiceAltered };
  const isVoiceNote = AUDIO_EXTENSIONS.includes(fileType);
  const deliverAs = (message: Omit<MediaToShare, "files">, path: string | Blob) =>
    processing("document", () => deliver({ ...message, files: [{ path, text: "" }] }));
  const { to } = await openingFor(targets);
  await previewDocument(document, {
    to,
    isVoiceNote,
    send: (choice) =>
      isVoiceNote
        ? sendAsVoiceNote(document, deliverAs)
        : deliverAs(asDocument(document, choice), file),
  });
}

/** Pictures share a preview, and each other file has its own; what can have a caption comes first. */
function inPreviews(files: readonly SharedFile[]): SharedFile[][] {
  const of = (wanted: SharedFile["fileType"]) =>
    files.filter(({ fileType }) => fileType === wanted);
  const groups = [of("image"), ...[...of("video"), ...of("document")].map((file) => [file])];
  return groups.filter((group) => group.length > 0);
}

/**
 * The picker stays under the preview of pictures and videos until they are stored, so that its choice isn't lost. Tells
 * whether anything was sent.
 */
export async function previewFiles(
  files: readonly SharedFile[],
  targets: readonly Target[],
  {
    caption,
    fromChat,
    closePicker,
  }: Pick<Preview, "caption" | "fromChat"> & {
    closePicker(): void;
  },
): Promise<boolean> {
  const isSameAccount = watchAccount();
  const recipients = await takersAmong(targets, refusalOf);
  if (recipients.length === 0) return false;
  let isSent = false;
  async function deliver(media: MediaToShare): Promise<boolean> {
    // A sound may take a while to encode, and would turn up in the account of whoever has the phone by then.
    if (!isSameAccount() || !(await handOver(recipients, media))) return false;
    closePicker();
    isSent = true;
    return true;
  }
  for (const [place, group] of inPreviews(files).entries()) {
    const [first] = group;
    // After a lock, the person finds the whole choice again. Once a part has gone, the rest waits here instead.
    if (!first || !(isSent || mayShowChats())) break;
    await whenChatsMayShow();
    if (!isSameAccount()) break;
    if (first.fileType === "document") closePicker();
    const preview = {
      targets: recipients,
      caption: place === 0 ? caption : "",
      fromChat,
      deliver,
    };
    await {
      image: () => previewSharedPhotos(group, preview),
      video: () => previewSharedVideo(first, preview),
      document: () => previewSharedDocument(first, preview),
    }[first.fileType]();
  }
  return isSent;
}
