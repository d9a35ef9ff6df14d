/** Files pass through their preview, whose answer goes on to the media transfer. */

import { toastFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { mayShowChats, whenChatsMayShow } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { getFileExtension } from "@/core/helpers/files";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { device, type SharedFile } from "@/device";
import { isDiskFull } from "@/device/errors";
import type { MediaToShare } from "@/messaging/engines";
import { mediaEngine } from "@/messaging/engines";
import { compressionWish } from "@/messaging/files/video";
import { getViewOnceUnsupportedChats } from "@/messaging/send/viewOnce";
import { withoutScheme } from "@/services/files/mediaFolder";
import { processing, refuse } from "@/services/pickers/choose";
import { readPhotos } from "@/services/pickers/photos";
import { readVideo } from "@/services/pickers/videos";
import { EMsgTypes } from "@/wire/enums";
import { asDocument, asVoiceNote } from "../../media/documents/describe";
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

/** Never rejects: the picker has closed by now, so a failure is told here. */
async function handOver(targets: readonly Target[], media: MediaToShare): Promise<boolean> {
  const isSameAccount = watchAccount();
  try {
    const recipients = await recipientsAmong(targets, media);
    if (recipients.length === 0) return false;
    // The engine opens that chat.
    const next = targetToOpen(recipients);
    await (await mediaEngine.load()).sendMediaMessageToMultipleUsers(chatIdsOf(recipients), media);
    recipients.forEach(acceptRequestOf);
    if (!next) tellOfForwarding(recipients, isSameAccount);
    return true;
  } catch (error) {
    const text = isDiskFull(error) ? "NOTHING_SENT_DISK_FULL" : "SHARE_FILE_FAILED";
    toastFailure("Sharing a file", error, translateText(text));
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

/** A stored file is read; what another app has handed over is at hand. */
const contentOf = async ({ filePath }: SharedFile) =>
  typeof filePath === "string" ? device.files.read(filePath) : filePath;

/** What a preview is handed with the files. */
interface Words {
  caption: string;
  fromChat: string | undefined;
}

/** As `chooseVideo`: nothing when the preview is left, or the person was told why there is none. */
async function chooseImages(
  files: readonly SharedFile[],
  targets: readonly Target[],
  words: Words,
) {
  const pictures = await processing("photos", () => Promise.all(files.map(contentOf)));
  const photos = pictures && (await readPhotos(pictures));
  const opening = photos && { ...(await openingFor(targets)), image: photos, ...words };
  const result = opening && (await previewImages(opening));
  if (!result) return undefined;
  const { image, allowDownload, viewOnce, bubbleDuration } = result;
  const sent = image.map(({ file, ...described }) => ({ ...described, path: file }));
  return { type: EMsgTypes.image, files: sent, allowDownload, viewOnce, bubbleDuration };
}

async function chooseVideo(shared: SharedFile, targets: readonly Target[], words: Words) {
  if (isInCall()) return refuse("CANT_SEND_VIDEO_DURING_CALL");
  const file = await processing("video", () => contentOf(shared));
  const video = file && (await readVideo(file));
  const opening = video && { ...(await openingFor(targets)), image: video, ...words };
  const result = opening && (await previewVideo(opening));
  if (!result) return undefined;
  const { image, compressionQuality, ...choices } = result;
  const metaData = compressionWish(compressionQuality);
  return { ...choices, type: EMsgTypes.video, files: [{ ...image, path: image.file }], metaData };
}

/** A sound file goes as a voice note. */
async function chooseDocument(
  { filePath, fileName }: SharedFile,
  targets: readonly Target[],
  { fromChat }: Words,
) {
  const isStored = typeof filePath === "string";
  const file = isStored ? withoutScheme(filePath) : filePath;
  const fileType = getFileExtension(isStored ? filePath : fileName).toLowerCase();
  const document = { file, fileName, fileType, fromChat };
  const isVoiceNote = AUDIO_EXTENSIONS.includes(fileType);
  const { to } = await openingFor(targets);
  const choice = await previewDocument(document, { to, isVoiceNote });
  if (!choice) return undefined;
  const message = isVoiceNote ? await asVoiceNote(document, file) : asDocument(document, choice);
  return message && { ...message, files: [{ path: file, text: "" }] };
}

/** Pictures share a preview, and each other file has its own; what can have a caption comes first. */
function inPreviews(files: readonly SharedFile[]): SharedFile[][] {
  const of = (wanted: SharedFile["fileType"]) =>
    files.filter(({ fileType }) => fileType === wanted);
  const groups = [of("image"), ...[...of("video"), ...of("document")].map((file) => [file])];
  return groups.filter((group) => group.length > 0);
}

/**
 * The picker stays under the preview of pictures and videos, so that its choice isn't lost. Tells
 * whether anything was sent.
 */
export async function previewFiles(
  files: readonly SharedFile[],
  targets: readonly Target[],
  { caption, fromChat, closePicker }: { closePicker(): void } & Words,
): Promise<boolean> {
  const isSameAccount = watchAccount();
  const recipients = await takersAmong(targets, refusalOf);
  if (recipients.length === 0) return false;
  let isSent = false;
  for (const [place, group] of inPreviews(files).entries()) {
    const [first] = group;
    // After a lock, the person finds the whole choice again. Once a part has gone, the rest waits here instead.
    if (!first || !(isSent || mayShowChats())) break;
    await whenChatsMayShow();
    if (!isSameAccount()) break;
    if (first.fileType === "document") closePicker();
    const words = { caption: place === 0 ? caption : "", fromChat };
    const media = await {
      image: () => chooseImages(group, recipients, words),
      video: () => chooseVideo(first, recipients, words),
      document: () => chooseDocument(first, recipients, words),
    }[first.fileType]();
    // A sound may take a while to encode, and would turn up in the account of whoever has the phone by then.
    if (!media || !isSameAccount()) continue;
    closePicker();
    isSent = (await handOver(recipients, media)) || isSent;
  }
  return isSent;
}
