/** Files pass through their preview, whose answer goes on to the media transfer. */

import { alertService, showMessage } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { getFileExtension } from "@/core/helpers/files";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { device, type SharedFile } from "@/device";
import type { MediaToShare } from "@/messaging/engines";
import { mediaEngine } from "@/messaging/engines";
import { compressionWish } from "@/messaging/pending/video";
import { getViewOnceUnsupportedChats } from "@/messaging/send/viewOnce";
import { withoutScheme } from "@/services/files/mediaFolder";
import { processing, refuse } from "@/services/pickers/choose";
import { readPhoto } from "@/services/pickers/photos";
import { readVideo } from "@/services/pickers/videos";
import { EMsgTypes } from "@/wire/enums";
import { asDocument, asVoiceNote } from "../../media/documents/describe";
import { previewDocument } from "../../media/documents/open";
import type { Recipients } from "../../preview/offer";
import { previewImages, previewVideo } from "../../preview/open";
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

/** Never rejects: the picker has closed by now, so a failure is told here. */
async function handOver(targets: readonly Target[], media: MediaToShare) {
  try {
    const recipients = media.viewOnce ? await getViewOnceRecipients(targets) : targets;
    if (recipients.length === 0) return;
    await (await mediaEngine.load()).sendMediaMessageToMultipleUsers(chatIdsOf(recipients), media);
  } catch (error) {
    logFailure("Sharing a file", error);
    showMessage(translateText("SHARE_FILE_FAILED"));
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

const contentsOf = (files: readonly SharedFile[]) =>
  Promise.all(files.map(({ filePath }) => device.files.read(filePath)));

/** This and the next: nothing when the preview is left, or the person was told why there is none. */
async function chooseImages(files: readonly SharedFile[], targets: readonly Target[]) {
  const photos = await processing("photos", async () =>
    Promise.all((await contentsOf(files)).map(readPhoto)),
  );
  const result = photos && (await previewImages({ ...(await openingFor(targets)), image: photos }));
  if (!result) return undefined;
  const { image, allowDownload, viewOnce, bubbleDuration } = result;
  const sent = image.map(({ file, ...described }) => ({ ...described, path: file }));
  return { type: EMsgTypes.image, files: sent, allowDownload, viewOnce, bubbleDuration };
}

async function chooseVideo({ filePath }: SharedFile, targets: readonly Target[]) {
  if (isInCall()) return refuse("CANT_SEND_VIDEO_DURING_CALL");
  const file = await processing("video", () => device.files.read(filePath));
  const video = file && (await readVideo(file));
  const result = video && (await previewVideo({ ...(await openingFor(targets)), image: video }));
  if (!result) return undefined;
  const { image, compressionQuality, ...choices } = result;
  const metaData = compressionWish(compressionQuality);
  return { ...choices, type: EMsgTypes.video, files: [{ ...image, path: image.file }], metaData };
}

/** A sound file goes as a voice note. */
async function chooseDocument({ filePath, fileName }: SharedFile, targets: readonly Target[]) {
  const file = withoutScheme(filePath);
  const document = { file, fileName, fileType: getFileExtension(file).toLowerCase() };
  const isVoiceNote = AUDIO_EXTENSIONS.includes(document.fileType);
  const { to } = await openingFor(targets);
  const choice = await previewDocument(document, { to, isVoiceNote });
  if (!choice) return undefined;
  const message = isVoiceNote ? await asVoiceNote(document, file) : asDocument(document, choice);
  return message && { ...message, files: [{ path: filePath, text: "" }] };
}

/** The picker stays under the preview of pictures and videos, so that its choice isn't lost. */
export async function previewFiles(
  files: readonly SharedFile[],
  targets: readonly Target[],
  closePicker: () => void,
): Promise<void> {
  const [first] = files;
  if (!first) return;
  if (first.fileType === "document") {
    closePicker();
    const document = await chooseDocument(first, targets);
    return document && handOver(targets, document);
  }
  const images = files.filter(({ fileType }) => fileType === "image");
  const media = await (first.fileType === "video"
    ? chooseVideo(first, targets)
    : chooseImages(images, targets));
  if (!media) return;
  closePicker();
  await handOver(targets, media);
}
