/** The previews store nothing themselves. They answer with what their opener has stored, or with `undefined` when left. */
import { askModal, EAllModals } from "@/core/modals";
import type { ScaledPicture } from "@/device";
import type { Photo } from "@/services/pickers/photos";
import type { Video } from "@/services/pickers/videos";
import { maySave } from "./currentOffer";
import type { Recipients } from "./offer";
import type { SendChoices } from "./sendChoices";

interface Opening<Result> {
  to: Recipients;
  /** Seconds: the timer to start with. */
  bubbleDuration: number;
  /** What the caption holds at first. */
  caption?: string;
  /** The one chat that it goes to, if the words may wait there should the app be closed. */
  chatId?: string | undefined;
  fromChat?: string | undefined;
  /**
   * Stores what is to go, and right before tells `onStoring` the `created` of a message. The preview closes afterwards,
   * and stays open for another try if false: the words and what was cropped exist nowhere else.
   */
  send(result: Result, onStoring: (created: string) => void): Promise<boolean>;
}

export interface ImagePreview extends Opening<ImagePreviewResult> {
  image: readonly Photo[];
  /** Behind the button for more photos. The preview stays open meanwhile. */
  addMore?(shown: readonly Photo[]): Promise<readonly Photo[] | undefined>;
}

/** Seconds, megabytes and per cent, with two decimals. */
export interface ImageCompression {
  compressionTime: string;
  originalSize: string;
  compressedSize: string;
  compressionRatio: string;
  imageCount: number;
}

export interface ImagePreviewResult extends SendChoices {
  image: readonly (ScaledPicture & { text: string })[];
  /** Null in the original quality. */
  metaCompression: ImageCompression | null;
}

export interface VideoPreview extends Opening<VideoPreviewResult> {
  image: Video;
}

export interface VideoPreviewResult extends SendChoices {
  image: Video & { text: string };
  /** Whole seconds, by which a timer runs longer: the one chosen here, or each chat's own. */
  videoLength: number;
}

/** How its switch stood last for these people. */
interface Remembered {
  allowDownload: boolean;
}

declare module "@/core/modals" {
  interface ModalProps {
    ChatImageModal: ImagePreview & Remembered & { callback(result?: ImagePreviewResult): void };
    ChatVideoModal: VideoPreview & Remembered & { callback(result?: VideoPreviewResult): void };
  }
}

export async function previewImages(preview: ImagePreview) {
  const allowDownload = await maySave(preview.to);
  return askModal(EAllModals.ChatImageModal, "callback", { ...preview, allowDownload });
}

export async function previewVideo(preview: VideoPreview) {
  const allowDownload = await maySave(preview.to);
  return askModal(EAllModals.ChatVideoModal, "callback", { ...preview, allowDownload });
}
