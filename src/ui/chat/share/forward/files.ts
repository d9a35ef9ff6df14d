/** Files pass through their preview, whose answer goes on to the media transfer. */

import { alertService, showMessage } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { getFileExtension } from "@/core/helpers/files";
import { EAllModals, emitModalData } from "@/core/modals";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import type { SharedFile } from "@/device";
import type { LocalVisual, MediaToShare } from "@/messaging/engines";
import { mediaEngine } from "@/messaging/engines";
import { getViewOnceUnsupportedChats } from "@/messaging/send/viewOnce";
import { getAudioDurationInSeconds } from "@/services/files/sizes";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { nameOfTarget, type Target } from "../targets/target";
import { timerOf } from "./texts";

const AUDIO_EXTENSIONS = [".mp3", ".m4a"];
const DOCUMENT_SIZE = { height: 200, width: 200 };

interface PreviewResult<Shown>
  extends Pick<MediaToShare, "allowDownload" | "viewOnce" | "bubbleDuration" | "videoLength"> {
  status: string;
  image: Shown;
}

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
async function handOver(
  targets: readonly Target[],
  prepared: MediaToShare | Promise<MediaToShare>,
) {
  try {
    const media = await prepared;
    const recipients = media.viewOnce ? await getViewOnceRecipients(targets) : targets;
    if (recipients.length === 0) return;
    await (await mediaEngine.load()).sendMediaMessageToMultipleUsers(chatIdsOf(recipients), media);
  } catch (error) {
    logFailure("Sharing a file", error);
    showMessage(translateText("SHARE_FILE_FAILED"));
  }
}

async function previewImages(
  files: readonly SharedFile[],
  targets: readonly Target[],
  close: () => void,
) {
  const closePreview = () => emitModalData(EAllModals.ChatImageModal, false);
  emitModalData(EAllModals.ChatImageModal, true, {
    image: files.map(({ filePath, fileType }) => ({ path: `file://${filePath}`, fileType })),
    sendIcon: EMsgSendTypes.normal,
    selectedItems: chatIdsOf(targets),
    selectedContactNames: targets.map(nameOfTarget),
    isSelectingImage: false,
    bubbleDuration: await getShareBubbleDuration(targets),
    closeModalCallback: closePreview,
    callback({ status, image, ...choices }: PreviewResult<LocalVisual[]>) {
      closePreview();
      if (status !== "send_now") return;
      close();
      void handOver(targets, { ...choices, type: EMsgTypes.image, files: image });
    },
  });
}

async function previewVideo(file: SharedFile, targets: readonly Target[], close: () => void) {
  if (isInCall()) {
    return alertService.show(translateText("CANT_SEND_VIDEO_DURING_CALL"));
  }
  emitModalData(EAllModals.ChatVideoModal, true, {
    image: { path: file.filePath, fileType: "video" },
    isMsg: false,
    sendIcon: EMsgSendTypes.normal,
    selectedItems: chatIdsOf(targets),
    bubbleDuration: await getShareBubbleDuration(targets),
    callback({ status, image, ...choices }: PreviewResult<LocalVisual>) {
      emitModalData(EAllModals.ChatVideoModal, false);
      if (status !== "send_video") return;
      close();
      void handOver(targets, { ...choices, type: EMsgTypes.video, files: [image] });
    },
  });
}

/** A sound file goes as a voice note. */
async function prepareDocument(file: SharedFile, allowDownload: boolean): Promise<MediaToShare> {
  const { filePath, fileName } = file;
  const extension = getFileExtension(filePath);
  const isAudio = AUDIO_EXTENSIONS.includes(extension);
  const length = isAudio && { voiceDuration: await getAudioDurationInSeconds(filePath) };
  return {
    ...(isAudio ? { type: EMsgTypes.voice } : { type: EMsgTypes.file, allowDownload }),
    files: [{ path: filePath, text: "" }],
    imageMetaData: { ...DOCUMENT_SIZE, fileName, fileType: extension.slice(1), ...length },
  };
}

function previewDocument(file: SharedFile, targets: readonly Target[]): void {
  emitModalData(EAllModals.DocumentModal, true, {
    url: `file://${file.filePath}`,
    fileName: file.fileName,
    fileType: getFileExtension(file.filePath),
    showSendButton: true,
    selectedItems: chatIdsOf(targets),
    isNoteToSelf: targets.some(({ kind }) => kind === "noteToSelf"),
    callBack(send: boolean, allowDownload = false) {
      emitModalData(EAllModals.DocumentModal, false);
      if (send) void handOver(targets, prepareDocument(file, allowDownload));
    },
  });
}

/** The picker stays under the preview of pictures and videos, so that its choice isn't lost. */
export async function previewFiles(
  files: readonly SharedFile[],
  targets: readonly Target[],
  closePicker: () => void,
): Promise<void> {
  const [first] = files;
  if (!first) return;
  if (first.fileType === "image") return previewImages(files, targets, closePicker);
  if (first.fileType === "video") return previewVideo(first, targets, closePicker);
  closePicker();
  previewDocument(first, targets);
}
