/** What somebody who didn't answer a call is left: a text, a recording or a video. */
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { hasVoiceDraft } from "@/core/chats/drafts";
import { inBackground } from "@/core/debugLog";
import { callEngine } from "@/core/engines/calls";
import { emitModalData } from "@/core/modals";
import { dbService } from "@/db";
import { NO_VOICE_FILTER } from "@/device/voices/names";
import { initSendMessage, openChatInFront } from "@/messaging/control/chats/opening";
import { refusalOfVoice } from "@/ui/chat/session/voiceRefusal";
import { sendVoiceTo } from "@/ui/chat/share/voice";
import { createChatID } from "@/wire/chatId";
import type { FriendProfile } from "@/wire/records/friend";
import type { VoiceTake } from "./voiceTake";

export function leaveText(friend: FriendProfile): void {
  inBackground("Leaving a text", initSendMessage(friend, "Message"));
}

/** A voice is disguised in the chat. There the note waits to be heard, and sent. */
async function isDisguisedFor({ userNumber }: FriendProfile): Promise<boolean> {
  const chatId = createChatID(userNumber, currentUserNumber());
  return (await dbService.getVoiceFilterName(chatId)) !== NO_VOICE_FILTER;
}

/** The message is stored before the chat opens: whoever leaves that at once has sent it all the same. */
export function leaveVoice(friend: FriendProfile, take: VoiceTake): void {
  const left = take.leave(
    async (recorded) => !(await isDisguisedFor(friend)) && sendVoiceTo(friend, recorded),
  );
  inBackground(
    "Leaving a voice message",
    left.then(() => openChatInFront(friend)),
  );
}

/** The chat that opens in front has the camera for the video. */
export function leaveVideo(friend: FriendProfile): void {
  const asked = openChatInFront(friend).then(() =>
    emitModalData("VideoMessageCameraModal", true, { otherUser: friend }),
  );
  inBackground("Opening the camera for a video message", asked);
}

/**
 * False, and said, when the person takes no voice notes from this account. Where a note waits in the chat already, that
 * opens with it, as the microphone there does: a new one would take its place.
 */
export function mayLeaveVoice(friend: FriendProfile): boolean {
  const refusal = refusalOfVoice(friend);
  const isWaiting = hasVoiceDraft(createChatID(friend.userNumber, currentUserNumber()));
  if (refusal) alertService.show(refusal);
  else if (isWaiting) inBackground("Opening a waiting voice note", openChatInFront(friend));
  return !refusal && !isWaiting;
}

export function callBack(friend: FriendProfile, isAudio: boolean): void {
  callEngine.tell("Calling back", (calls) => calls.newInitCall(friend, friend.userNumber, isAudio));
}
