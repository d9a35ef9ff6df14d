/*
 * Flattens the chat state into the plain facts that the writing rules take. `otherUser` and
 * `limits` are spread first, so a flag computed below wins over a field of the same name. What is
 * being edited, selected or held back is reduced to whether it is null.
 */
import { ifTechSupport, isSpecialNumber } from "@/core/helpers/people";
import type { ChatState } from "../session/state";
import type { WritingFacts } from "./writingRules";

type Standing = Pick<
  ChatState,
  | "me"
  | "otherUser"
  | "chat"
  | "limits"
  | "isNoteToSelf"
  | "isSpamChat"
  | "editing"
  | "selection"
  | "pendingContact"
>;

export function writingFactsOf(state: Standing): WritingFacts {
  const { otherUser } = state;
  return {
    ...otherUser,
    ...state.limits,
    isNoteToSelf: state.isNoteToSelf,
    isStartedByMe: state.chat.creator === state.me,
    isSpamChat: state.isSpamChat,
    isSpecial: isSpecialNumber(otherUser.userNumber),
    isSupport: ifTechSupport(otherUser.userNumber),
    isEditing: state.editing !== null,
    isSelecting: state.selection !== null,
    hasPendingContact: state.pendingContact !== null,
  };
}
