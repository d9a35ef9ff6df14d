import { createEngineSlot } from "./slot";

/** The lock that was opened last. */
export type UnlockSource =
  "pinComponent" | "passCodeSecurityComponent2" | "TouchIDSecurityComponentAndroid";

/** What the rest of the app asks of the call engine. */
export interface CallEngine {
  initCallDurationWatch(): void;
  listenCallNativeEvents(): void;
  listenCallKeepEvents(): void;
  acceptedV2(from: string, isAudioCall: boolean): void;
  /** The people in the running call. */
  getCurrentCallData(): { friendID: readonly string[] } | undefined;

  // After an unlock
  answerNativeCall(source: UnlockSource): void;
  /** Announces the call that came while the app was locked. */
  releaseIncomingCall(call: Record<string, unknown>): void;
  enableVideo(): void;
}

export const callEngine = createEngineSlot<CallEngine>("call");
