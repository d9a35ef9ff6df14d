/*
 * Maps each attachment method to what it does in a chat, so that the sheet and the quick buttons
 * behave alike. Each action gets the session when it is pressed and returns nothing to wait for.
 * isSwitchedOn tells separately whether a method is to be offered; the actions don't check that
 * themselves.
 */
import { showMessage } from "@/core/alerts";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { inBackground } from "@/core/debugLog";
import { isInCall } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import type { AttachmentMethod } from "@/services/menus/attachments";
import { openCameraFor, openVideoNoteFor } from "../camera/open";
import { pickDocumentFor } from "../media/documents/sendToChat";
import { pickPhotosFor, pickVideoFor } from "../preview/sendToChat";
import type { ChatSession } from "../session/types";
import { pickStickerFor } from "../stickers/openPicker";
import { pickContactFor } from "./pickContact";
import { _startVoiceRecording } from "./voiceBar";

type Action = (session: ChatSession) => void;

/** A running call holds the camera. */
function unlessInCall(refusal: TextKey, action: Action): Action {
  // The call is looked for at each press, not when the table is built, so one that began since
  // then counts.
  return (session) =>
    isInCall() ? showMessage(translateText(refusal), "neutral") : action(session);
}

/** What a row of the attachment sheet does, and the quick button of the same meaning. */
export const ATTACHMENT_ACTIONS: Record<AttachmentMethod, Action> = {
  openCamera: unlessInCall("CANT_OPEN_OPEN_CAMERA_DURING_CALL", openCameraFor),
  browseImages: pickPhotosFor,
  browseVideos: unlessInCall("CANT_SEND_VIDEO_DURING_CALL", pickVideoFor),
  shareContact: pickContactFor,
  shareDocument: pickDocumentFor,
  openStickers: (session) => inBackground("Sending a sticker", pickStickerFor(session)),
  voiceNote: (session) => void _startVoiceRecording(session),
  videoNote: unlessInCall("CANT_USE_CAMERA_DURING_CALL", openVideoNoteFor),
  // This only opens the picker; the timer itself isn't changed here.
  fadeMode: (session) => session.set({ isTimerPickerOpen: true }),
};

/** The server switches stickers on, and timers in groups. */
export function isSwitchedOn(method: AttachmentMethod, isGroup: boolean): boolean {
  if (method === "openStickers") return checkFeatureAccess("yarvoStickers");
  // A timer in a group depends on "groupTimer", while one outside a group is on without asking.
  // For "voiceNote" the first comparison is already true, so no access is checked.
  return method !== "fadeMode" || !isGroup || checkFeatureAccess("groupTimer");
}
