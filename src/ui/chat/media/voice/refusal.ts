/*
 * Gives the translated reason why a voice note can't be recorded in a chat, or undefined when it
 * can, with a running call checked before the partner's own setting.
 */
import { isSpecialNumber } from "@/core/helpers/people";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { ECALLSTATES } from "@/wire/enums";
import { partnerOf } from "../../session/peer";
import type { ChatState } from "../../session/state";

/** Why no voice note may be recorded in this chat now. */
export function refusalToRecord(state: ChatState): string | undefined {
  if (isInCall()) return translateText("CANT_RECORD_A_VOICE_DURING_CALL");
  const partner = state.isNoteToSelf ? undefined : partnerOf(state);
  if (!partner) return undefined;
  const { allowVoiceNotes, imHisFriend, isInMyContacts, userName, userNumber } = partner;
  // The exception for special numbers looks at the user's own number, and lifts only DISABLED, not
  // FRIENDS.
  const isRefused =
    (allowVoiceNotes === ECALLSTATES.DISABLED && !isSpecialNumber(state.me, true)) ||
    (allowVoiceNotes === ECALLSTATES.FRIENDS && !imHisFriend);
  if (!isRefused) return undefined;
  return translateText("NOT_ACCEPTING_VOICE_NOTES", isInMyContacts ? userName : userNumber);
}
