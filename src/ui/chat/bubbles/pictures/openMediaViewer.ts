import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { isImageOrVideo } from "@/core/helpers/content";
import { pathFinder } from "@/core/media/mediaPaths";
import { askModal, emitModalData } from "@/core/modals";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { EMsgTypes } from "@/wire/enums";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { startClock } from "../disappearing/clock";
import { isDisappearing } from "../disappearing/expiry";
import { isReceivedViewOnce } from "../quote/quoteRules";

declare module "@/core/modals" {
  interface ModalProps {
    ChatMediaModal: {
      /** Of one chat, in the order of the pages. An album has a page for each picture. */
      allMessasges: readonly MessageRecord[];
      selectedMsg: number;
      /** Which picture of an album. */
      selectedPicture?: number;
      onPress(): void;
    };
    /** With `created`, it is the picture of `message`, which disappears, and closes when that has gone. */
    SwipeableImageModal: { url: string; created?: string; message?: MessageRecord };
  }
}

/** What isn't in the chat's gallery opens alone: an album, and all that disappears or is seen once. */
async function galleryAround(message: MessageRecord) {
  const media = await dbService.getMediaAround(message);
  const allMessasges = media.filter(({ type }) => isImageOrVideo(type));
  const selectedMsg = allMessasges.findIndex(({ id }) => id === message.id);
  return selectedMsg < 0
    ? { allMessasges: [message], selectedMsg: 0 }
    : { allMessasges, selectedMsg };
}

/** What a tap on a picture, a video or an album does. Resolves once the viewer has been asked for. */
export async function openMediaViewer(message: MessageRecord, selectedPicture = 0): Promise<void> {
  const { type, content, created, metaData } = message;
  if (type === EMsgTypes.video && isReceivedViewOnce(message) && isInCall()) {
    return alertService.show(translateText("CANT_OPEN_VIEW_ONCE_DURING_CALL"));
  }
  emitLocalEvent(EListners.audio_message_listner, "");
  if (type === EMsgTypes.image && isDisappearing(message) && !metaData.viewOnce) {
    await startClock(message);
    const url = pathFinder(visualContentOf(content).path, { asDocumentUrl: true });
    return emitModalData("SwipeableImageModal", true, { url, created, message });
  }
  void askModal("ChatMediaModal", "onPress", {
    ...(await galleryAround(message)),
    selectedPicture,
  });
}
