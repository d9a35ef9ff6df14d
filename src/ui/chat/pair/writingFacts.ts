/*
 * Flattens the pair state into the plain facts that the writing rules judge, so those rules need
 * to know neither peer nor session.
 */
import { ifTechSupport, isSpecialNumber } from "@/core/helpers/people";
import type { PairState } from "./state";
import type { WritingFacts } from "./writingRules";

/**
 * Names the fields that are read, so a caller needs no whole PairState.
 */
type Standing = Pick<
  PairState,
  | "me"
  | "peer"
  | "chat"
  | "limits"
  | "isNoteToSelf"
  | "isSpamChat"
  | "editing"
  | "selection"
  | "pendingContact"
>;

export function writingFactsOf(state: Standing): WritingFacts {
  const { person } = state.peer;
  // Later entries win: limits over person, and the fields below over both.
  return {
    ...person,
    ...state.limits,
    isNoteToSelf: state.isNoteToSelf,
    isStartedByMe: state.chat.creator === state.me,
    isSpamChat: state.isSpamChat,
    isSpecial: isSpecialNumber(person.userNumber),
    isSupport: ifTechSupport(person.userNumber),
    isEditing: state.editing !== null,
    isSelecting: state.selection !== null,
    hasPendingContact: state.pendingContact !== null,
  };
}
