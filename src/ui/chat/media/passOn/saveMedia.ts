import { pathFinder } from "@/core/media/mediaPaths";
import { askModal, emitModalData } from "@/core/modals";
import { type SaveDestination, saveMediaToGallery } from "@/services/files/saving";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";
import { isDisappearing } from "../../bubbles/disappearing/expiry";
import { isNoteToSelf } from "../../message/states";

declare module "@/core/modals" {
  interface ModalProps {
    SaveMediaOptionsModal: {
      messageType: string;
      fromChat: string;
      optionSelectionCallback?(option: SaveDestination): void;
      callBack(): void;
    };
  }
}

/** Whether the file may be saved and forwarded. The sender's wish binds only an honest app. */
export function mayPassOn(message: MessageRecord): boolean {
  if (isDisappearing(message) || message.metaData.viewOnce || message.isViewOnce) return false;
  return message.allowDownload || message.metaData.allowDownload || isNoteToSelf(message);
}

/** Asks where to, and saves. `path` names one picture of an album. True when it was saved. */
export async function saveMedia(
  message: MessageRecord,
  path = mediaPathsOf(message)[0],
): Promise<boolean> {
  const destination = await askModal("SaveMediaOptionsModal", "optionSelectionCallback", {
    messageType: message.type,
    fromChat: message.conversationId,
    callBack: () => emitModalData("SaveMediaOptionsModal", false),
  });
  return destination ? saveMediaToGallery(message, pathFinder(path), destination) : false;
}
