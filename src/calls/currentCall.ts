import { createStore, type Readable } from "@/core/createStore";
import type { AudioRoute, CallStream } from "@/device";
import type { FriendProfile } from "@/wire/records/friend";

export type CallPhase =
  /** Being placed: nothing rings yet. */
  | "calling"
  /** The other phone rings. */
  | "ringing"
  /** This phone rings. */
  | "incoming"
  /** Answered, and no sound yet. */
  | "connecting"
  | "connected"
  /** Sound is gone for now, and the phones look for each other. */
  | "reconnecting"
  | "ended";

/** Whether the call goes on behind the app's screens if its person wants to see those. */
export const mayMinimise = ({ phase }: { phase: CallPhase }) =>
  phase !== "incoming" && phase !== "ended";

export type CallEnd =
  /** It had connected, and one of the two hung up. */
  | "finished"
  /** Its caller gave up before it was answered. */
  | "cancelled"
  /** The own person declined it. */
  | "declined"
  /** An incoming one that rang to its end. */
  | "missed"
  /** Another device of the account has answered, or declined. */
  | "elsewhere"
  /** These three end an outgoing call, and lead to the follow-up. */
  | "busy"
  | "onAnotherCall"
  | "notAnswered"
  /** No connection came about, or it was lost for good. */
  | "failed"
  /** No microphone or camera. The person has been told why, and what to do. */
  | "noMedia";

export type CallPerson = Partial<FriendProfile> &
  Pick<FriendProfile, "userNumber" | "userName" | "imageUrl">;

export interface CallParticipant {
  person: CallPerson;
  /** Null until it comes. */
  stream: CallStream | null;
  isMuted: boolean;
  isCameraOff: boolean;
  /** For somebody who was added to the running call and isn't in it yet. */
  state: "" | "ringing" | "busy" | "onAnotherCall" | "notResponding";
}

export interface Call {
  /** Tells one call from the next, also before the server has named it. */
  readonly key: number;
  /** The server's id, the same on both phones; empty until it has come. */
  readonly id: string;
  /** Run by the app itself, or by the device's call service. */
  readonly path: "script" | "device";
  readonly isOutgoing: boolean;
  readonly isAudio: boolean;
  readonly phase: CallPhase;
  /** Why it is over; null before that. */
  readonly end: CallEnd | null;
  /** Server time in milliseconds, from the first sound on; stays when the call has ended. */
  readonly since: number | null;
  /** The other people. The first is the one who called or was called. */
  readonly participants: readonly [CallParticipant, ...CallParticipant[]];
  readonly ownStream: CallStream | null;
  readonly isMuted: boolean;
  readonly isCameraOff: boolean;
  readonly isCameraFront: boolean;
  readonly route: AudioRoute | null;
  readonly routes: readonly AudioRoute[];
  /** Whose connection is poor. */
  readonly quality: { self: boolean; peer: boolean };
}

const store = createStore<Call | null>(null);

/** The one call that there is or was last. An ended one stays until it is closed or the next begins. */
export const currentCall: Readable<Call | null> = store;

/** When the two began to talk, if that was their call; else 0. */
export function talkedSince(userNumber: string): number {
  const call = currentCall.get();
  return (call?.participants[0].person.userNumber === userNumber && call.since) || 0;
}

/** For `lifecycle.ts` alone. */
export const setCurrentCall = store.set;
