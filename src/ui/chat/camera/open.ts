/** From the camera into the open chat. None of these rejects. */
import { alertService, showMessage } from "@/core/alerts";
import { askModal, EAllModals, emitModalData } from "@/core/modals";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { validateChatCameraPermisson } from "@/services/device/permissions";
import type { Photo } from "@/services/pickers/photos";
import type { Video } from "@/services/pickers/videos";
import type { FriendProfile } from "@/wire/records/friend";
import { sendPhotos, sendPreviewedVideo, sendVideo } from "../preview/sendToChat";
import { partnerOf, peerName } from "../session/peer";
import type { ChatSession } from "../session/types";

export type Taken = { photos: readonly Photo[] } | { clip: Video };

/** Whom a video note is for. */
export type NoteRecipient = FriendProfile | { userAlias: string; isGroup: true };

/** What a recorded video note is handed on as. */
export interface VideoNote {
  status: "send_video";
  image: Video;
  allowDownload: false;
  compressionQuality: "COMPRESSED";
  /** The clip is square. Otherwise this phone couldn't crop it, and it is as it was recorded. */
  videoAlreadyProcessed: boolean;
}

declare module "@/core/modals" {
  interface ModalProps {
    ChatCameraModal: {
      /** Photos to which more are added. The answer holds the new ones alone. */
      image?: readonly Photo[];
      videoOnly?: boolean;
      callback(taken?: Taken): void;
    };
    VideoMessageCameraModal: {
      otherUser?: NoteRecipient;
      /** Without it the note goes to the recipient's own chat. After "false" it can be sent again. */
      onVideoSend?(note: VideoNote): Promise<boolean>;
    };
  }
}

async function takeMore(image: readonly Photo[]): Promise<readonly Photo[] | undefined> {
  if (isInCall()) alertService.show(translateText("CANT_OPEN_OPEN_CAMERA_DURING_CALL"));
  else if (await validateChatCameraPermisson()) {
    const taken = await askModal(EAllModals.ChatCameraModal, "callback", { image });
    return taken && "photos" in taken ? taken.photos : undefined;
  }
  return undefined;
}

export async function openCameraFor(session: ChatSession): Promise<void> {
  if (!(await validateChatCameraPermisson()) || !session.get().isInFront) return;
  const taken = await askModal(EAllModals.ChatCameraModal, "callback", {});
  if (!taken) return;
  if ("photos" in taken) return sendPhotos(session, taken.photos, takeMore);
  await sendVideo(session, taken.clip);
}

function recipientOf(session: ChatSession): NoteRecipient {
  const state = session.get();
  return partnerOf(state) ?? { userAlias: peerName(state), isGroup: true };
}

export function sendVideoNote(session: ChatSession, note: VideoNote): Promise<boolean> {
  return sendPreviewedVideo(session, {
    ...note,
    image: { ...note.image, text: "" },
    videoLength: Math.round(note.image.duration / 1000),
    bubbleDuration: session.get().bubbleDuration,
    viewOnce: false,
  });
}

export async function openVideoNoteFor(session: ChatSession): Promise<void> {
  if (!(await validateChatCameraPermisson()) || !session.get().isInFront) return;
  if (isInCall()) return showMessage(translateText("CANT_USE_CAMERA_DURING_CALL"), "neutral");
  emitModalData(EAllModals.VideoMessageCameraModal, true, {
    otherUser: recipientOf(session),
    onVideoSend: (note) => sendVideoNote(session, note),
  });
}
