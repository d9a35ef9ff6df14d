/** What the screen of a call says, and for how long it stays once the call is over. */

import type { Call, CallEnd, CallParticipant, CallPerson } from "@/calls/currentCall";
import { type TextKey, translateText } from "@/core/texts";

export function nameOf({ isInMyContacts, userName, userAlias }: CallPerson): string {
  return (isInMyContacts ? userName : userAlias) || userName;
}

const ENDS: Record<CallEnd, TextKey> = {
  finished: "CALL_ENDED",
  cancelled: "CALL_ENDED",
  declined: "CALL_ENDED",
  missed: "CALL_ENDED",
  noMedia: "CALL_ENDED",
  elsewhere: "CALL_TAKEN_ELSEWHERE",
  busy: "BUSY_NOW",
  onAnotherCall: "BUSY_ON_CALL",
  notAnswered: "NOT_RESPONDING",
  failed: "CALL_LOST",
};

const PHASES: Record<Exclude<Call["phase"], "ended" | "incoming" | "connected">, TextKey> = {
  calling: "CALL_CONNECTING",
  ringing: "RINGING",
  connecting: "ESTABLISHING",
  reconnecting: "RECONNECTING",
};

/** Nothing while people talk: the clock shows then. */
export function statusOf({ phase, end, isAudio, participants }: Call): string {
  if (phase === "connected") return "";
  if (phase === "incoming") {
    return translateText(isAudio ? "INCOMING_AUDIO_CALL" : "INCOMING_VIDEO_CALL");
  }
  const key = phase === "ended" ? ENDS[end ?? "finished"] : PHASES[phase];
  return translateText(key, nameOf(participants[0].person));
}

const STATES: Record<Exclude<CallParticipant["state"], "">, TextKey> = {
  ringing: "RINGING",
  busy: "BUSY_NOW",
  onAnotherCall: "BUSY_ON_CALL",
  notResponding: "NOT_RESPONDING",
};

/** Of somebody who was added and has no sound yet. */
export function participantStatusOf({ state, person }: CallParticipant): string {
  return translateText(state ? STATES[state] : "ESTABLISHING", nameOf(person));
}

const LINGER_MS: Partial<Record<CallEnd, number>> = {
  finished: 1000,
  noMedia: 0,
  elsewhere: 1500,
  failed: 3000,
  // The person hears the busy tone and reads why, before the question what to do.
  busy: 3000,
  onAnotherCall: 3000,
  notAnswered: 0,
};

/** How long the end of a call is shown. A call that has only rung here goes at once. */
export function lingerOf({ end, isOutgoing }: Call): number {
  if (end === "cancelled" && isOutgoing) return 1000;
  return LINGER_MS[end ?? "finished"] ?? 0;
}

const FOLLOWED_UP: readonly (CallEnd | null)[] = ["busy", "onAnotherCall", "notAnswered"];

/** Whether the caller is asked what to leave. A call between several has nobody to leave it to. */
export function isFollowedUp({ end, isOutgoing, participants }: Call): boolean {
  return isOutgoing && participants.length === 1 && FOLLOWED_UP.includes(end);
}
