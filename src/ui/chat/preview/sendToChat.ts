/** From the picker or the camera, through the preview, into the open chat. None of these rejects. */
import { isInCall } from "@/core/state/calls";
import { compressionWish } from "@/messaging/files/video";
import { MOST_PICTURES } from "@/messaging/media/album";
import { refuse } from "@/services/pickers/choose";
import {
  browseMultipleImages,
  fitsOneSending,
  type Photo,
  readPhotos,
} from "@/services/pickers/photos";
import { browseVideosFromGallery, readVideo, type Video } from "@/services/pickers/videos";
import { EMsgTypes } from "@/wire/enums";
import { loadBubblesFor } from "../session/bubbleLoaders";
import { partnerOf, peerName } from "../session/peer";
import { mayWrite, sendFile, sendFiles } from "../session/sending";
import type { Attached, ChatSession } from "../session/types";
import type { Recipients } from "./offer";
import {
  type ImagePreview,
  type ImagePreviewResult,
  previewImages,
  previewVideo,
  type VideoPreview,
  type VideoPreviewResult,
} from "./open";

const MOST_SINGLE_PHOTOS = 10;

export function recipientsOf(session: ChatSession): Recipients {
  const state = session.get();
  const [user, name] = [partnerOf(state), peerName(state)];
  return user ? { kind: "person", name, user } : { kind: "group", name };
}

function openingFor(session: ChatSession) {
  const { bubbleDuration, chatId } = session.get();
  return { to: recipientsOf(session), bubbleDuration, chatId };
}

/** One message for each photo. Many go as one album, unless it can't hold them or what was chosen. */
export function messagesOf(result: ImagePreviewResult): Attached[] {
  const { image, allowDownload, viewOnce, bubbleDuration, metaCompression } = result;
  const isPlain = !viewOnce && bubbleDuration === 0 && image.every(({ text }) => !text);
  const fitsAlbum = image.length > MOST_SINGLE_PHOTOS && image.length <= MOST_PICTURES;
  if (fitsAlbum && isPlain) {
    const paths = image.map(({ file }) => file);
    // Without a timer here, the chat's own would hold: the person may have turned it off.
    return [{ type: EMsgTypes.multiImages, paths, allowDownload, disappearsAfter: bubbleDuration }];
  }
  return image.map(({ file, text, width, height }) => ({
    type: EMsgTypes.image,
    paths: [file],
    text,
    imageMetaData: { width, height },
    metaData: metaCompression ? { metaCompression } : {},
    allowDownload,
    viewOnce,
    disappearsAfter: bubbleDuration,
  }));
}

/**
 * For photos that have had their preview. False when they couldn't be stored, which was said: they and their words may
 * exist nowhere else, so the preview stays.
 */
export async function sendPreviewedPhotos(
  session: ChatSession,
  result: ImagePreviewResult,
  onStoring?: (created: string) => void,
): Promise<boolean> {
  if (!mayWrite(session, { isCovered: true })) return false;
  const messages = messagesOf(result).map((message) => ({ ...message, onStoring }));
  return sendFiles(session, messages);
}

export async function sendPhotos(
  session: ChatSession,
  image: readonly Photo[],
  addMore: ImagePreview["addMore"] = () => browseMultipleImages(),
): Promise<void> {
  const send: ImagePreview["send"] = (...sent) => sendPreviewedPhotos(session, ...sent);
  await previewImages({ ...openingFor(session), image, addMore, send });
}

/** Sends the video that was previewed. */
export async function sendPreviewedVideo(
  session: ChatSession,
  result: VideoPreviewResult,
  onStoring?: (created: string) => void,
): Promise<boolean> {
  if (!mayWrite(session, { isCovered: true })) return false;
  const { image, allowDownload, viewOnce, bubbleDuration, videoLength } = result;
  return sendFile(session, {
    type: EMsgTypes.video,
    paths: [image.file],
    text: image.text,
    imageMetaData: { width: image.width, height: image.height },
    metaData: compressionWish(result.compressionQuality),
    allowDownload,
    viewOnce,
    disappearsAfter: bubbleDuration,
    videoLength,
    onStoring,
  });
}

export async function sendVideo(session: ChatSession, image: Video): Promise<void> {
  const send: VideoPreview["send"] = (...sent) => sendPreviewedVideo(session, ...sent);
  void loadBubblesFor([{ type: EMsgTypes.video }]);
  await previewVideo({ ...openingFor(session), image, send });
}

export async function pickPhotosFor(session: ChatSession): Promise<void> {
  // While somebody chooses. If this fails, the preview says so.
  import("./ChatImageModal").catch(() => {});
  const photos = await browseMultipleImages();
  if (photos) await sendPhotos(session, photos);
}

/** The pictures, or else the first video. */
export async function pasteMediaFor(session: ChatSession, files: readonly File[]): Promise<void> {
  const pictures = files.filter(({ type }) => type.startsWith("image/"));
  if (pictures.length > 0) {
    const photos = fitsOneSending(pictures) && (await readPhotos(pictures));
    if (photos) await sendPhotos(session, photos);
    return;
  }
  if (isInCall()) return refuse("CANT_SEND_VIDEO_DURING_CALL");
  const video = files[0] && (await readVideo(files[0]));
  if (video) await sendVideo(session, video);
}

export async function pickVideoFor(session: ChatSession): Promise<void> {
  import("./ChatVideoModal").catch(() => {});
  const video = await browseVideosFromGallery();
  if (video) await sendVideo(session, video);
}
