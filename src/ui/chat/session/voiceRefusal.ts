import { currentUserNumber } from "@/core/account";
import { isSpecialNumber } from "@/core/helpers/people";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { ECALLSTATES } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import { partnerOf } from "./peer";
import type { ChatState } from "./state";

/** Why this person takes no voice notes from this account. */
export function refusalOfVoice(friend: FriendProfile): string | undefined {
  const { allowVoiceNotes, imHisFriend, isInMyContacts, userName, userNumber } = friend;
  const isRefused =
    (allowVoiceNotes === ECALLSTATES.DISABLED && !isSpecialNumber(currentUserNumber(), true)) ||
    (allowVoiceNotes === ECALLSTATES.FRIENDS && !imHisFriend);
  if (!isRefused) return undefined;
  return translateText("NOT_ACCEPTING_VOICE_NOTES", isInMyContacts ? userName : userNumber);
}

/** Why the partner of a chat, if it has one, takes no voice notes. */
export function refusalInChat(state: ChatState): string | undefined {
  const partner = state.isNoteToSelf ? undefined : partnerOf(state);
  return partner && refusalOfVoice(partner);
}

/** Why no voice note may be recorded in this chat now. */
export function refusalToRecord(state: ChatState): string | undefined {
  return isInCall() ? translateText("CANT_RECORD_A_VOICE_DURING_CALL") : refusalInChat(state);
}
