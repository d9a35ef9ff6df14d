/** The previews send nothing themselves. They answer with what to send, or with `undefined` when left. */
import { askModal, EAllModals } from "@/core/modals";
import type { ScaledPicture } from "@/device";
import type { Photo } from "@/services/pickers/photos";
import type { Video } from "@/services/pickers/videos";
import type { Recipients } from "./offer";
import type { SendChoices } from "./sendChoices";

interface Opening {
  to: Recipients;
  /** Seconds: the timer to start with. */
  bubbleDuration: number;
  /** What the caption holds at first. */
  caption?: string;
  /** The open chat, if it goes there. */
  chatId?: string;
  fromChat?: string | undefined;
}

export interface ImagePreview extends Opening {
  image: readonly Photo[];
  /** Behind the button for more photos. The preview stays open meanwhile. */
  addMore?(shown: readonly Photo[]): Promise<readonly Photo[] | undefined>;
  /**
   * Stores what is to go, and right before tells `onStoring` the `created` of a message. The preview closes afterwards,
   * and stays open for another try if false.
   */
  send?(result: ImagePreviewResult, onStoring: (created: string) => void): Promise<boolean>;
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

export interface VideoPreview extends Opening {
  image: Video;
  /** Stores the video, as for photos. */
  send?(result: VideoPreviewResult, onStoring: (created: string) => void): Promise<boolean>;
}

export interface VideoPreviewResult extends SendChoices {
  image: Video & { text: string };
  /** Whole seconds, by which a timer runs longer: the one chosen here, or each chat's own. */
  videoLength: number;
}

declare module "@/core/modals" {
  interface ModalProps {
    ChatImageModal: ImagePreview & { callback(result?: ImagePreviewResult): void };
    ChatVideoModal: VideoPreview & { callback(result?: VideoPreviewResult): void };
  }
}

export const previewImages = (preview: ImagePreview) =>
  askModal(EAllModals.ChatImageModal, "callback", preview);

export const previewVideo = (preview: VideoPreview) =>
  askModal(EAllModals.ChatVideoModal, "callback", preview);
