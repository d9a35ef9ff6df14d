/** What a caller leaves for somebody who didn't answer. All of it goes through their chat. */
import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { callEngine } from "@/core/engines/calls";
import { deleteLocalFilesWithoutAddingGarbage } from "@/core/media/mediaFiles";
import { emitModalData } from "@/core/modals";
import { initSendMessage, openChatInFront } from "@/messaging/control/chats/opening";
import { refusalOfVoice } from "@/ui/chat/session/voiceRefusal";
import type { FriendProfile } from "@/wire/records/friend";

export interface VoiceMail {
  /** In the media folder. The code that sends the file also removes it. */
  path: string;
  /** "0:07" */
  recordTimer: string;
}

export function leaveText(friend: FriendProfile): void {
  inBackground("Leaving a text", initSendMessage(friend, "Message"));
}

export function leaveVoice(friend: FriendProfile, { path, recordTimer }: VoiceMail): void {
  const data = { content: path };
  const left = initSendMessage(friend, "VoiceMail", { data, recordTimer }).catch(
    async (error: unknown) => {
      await deleteLocalFilesWithoutAddingGarbage(path);
      throw error;
    },
  );
  inBackground("Leaving a voice message", left);
}

/** The chat that opens in front has the camera for the video. */
export function leaveVideo(friend: FriendProfile): void {
  const asked = openChatInFront(friend).then(() =>
    emitModalData("VideoMessageCameraModal", true, { otherUser: friend }),
  );
  inBackground("Opening the camera for a video message", asked);
}

/** False, and said, when the person takes no voice notes from this account. */
export function mayLeaveVoice(friend: FriendProfile): boolean {
  const refusal = refusalOfVoice(friend);
  if (refusal) alertService.show(refusal);
  return !refusal;
}

export function callBack(friend: FriendProfile, isAudio: boolean): void {
  callEngine.tell("Calling back", (calls) => calls.newInitCall(friend, friend.userNumber, isAudio));
}
