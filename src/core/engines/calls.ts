import type { FriendProfile } from "@/wire/records/friend";
import type { IncomingCallData } from "../channels/calls";
import { createEngineSlot } from "./slot";

/** What the rest of the app asks of the call engine. It begins to listen when it loads. */
export interface CallEngine {
  /** Places a call, or says why not. With a number alone the person is looked up. */
  newInitCall(friend: FriendProfile | null, number: string, isAudio: boolean): Promise<void>;
  /** The people in the running call. */
  getCurrentCallData(): { friendID: readonly string[] } | undefined;
  /** Announces a call that has come, or that came while the app was locked. */
  releaseIncomingCall(call: IncomingCallData): Promise<void>;
  /** Lets a call be heard that waits behind the lock, until it is announced or gone. */
  ringBehindLock(call: IncomingCallData): void;
  /** For a call that has rung behind the lock for nothing. `isForgotten`: its caller can't log it. */
  missedAtLock(call: IncomingCallData, isForgotten?: boolean): void;
  /** The call from this person was accepted outside the app. */
  acceptedV2(from: string): Promise<void>;
  /** After an unlock: shows the own picture if the lock had covered it. */
  enableVideo(): void;
}

export const callEngine = createEngineSlot<CallEngine>("call");
