/**
 * How calls travel over the socket. The server takes the sender from the login, and passes a signal on
 * only between the two devices of a live call, so nothing here names a device.
 */
import * as z from "zod/mini";
import type { ECallConfigEventAction, ECallType, EPushTypes } from "../enums";
import { isOn } from "../json";
import { idShape, textShape, userNumberShape } from "./shapes";

/** WebRTC's own forms, spelt out because the server knows no browser types. */
export interface SessionDescription {
  type: "offer" | "answer";
  sdp: string;
}

export interface IceCandidate {
  candidate: string;
  sdpMid?: string | null;
  sdpMLineIndex?: number | null;
  usernameFragment?: string | null;
}

// What the app sends.

/** `UPDATE_ACTIVE_CALL`: opens a call. The reply is `openedCallShape`, also when nothing will ring. */
export interface ActiveCallRecord {
  from: string;
  receiver: string;
  isAudioCall: boolean;
  callerName: string;
  callerProfileImage: string;
  receiverName: string;
  status: ECallType;
  callContainIDs: string[];
  /** Made by the caller. A repeated request with the same id opens no second call. */
  pushId: string;
}

/** `REQUEST`: makes the callee's phones ring. */
export interface CallRequest {
  to: string;
  from: string;
  id: string;
  isAudioCall: boolean;
  caller: { name: string; profileImage: string };
  pushData: CallPushData | undefined;
  pushToken: string;
  pushType: EPushTypes;
  isNotificationEnabled: true;
  tokenBasePush: true;
  /** The offer of a call that the phones' call services run. A call without one is the app's own. */
  callerOffer?: string;
}

export interface CallPushData {
  title: string;
  message: string;
  deviceToken: string;
  /** JSON text. */
  pushData: string;
  badge: string;
  userNumber: string;
}

/** `CALL`: one description, or one candidate. */
export interface CallSignal {
  to: string;
  from: string;
  sdp?: SessionDescription | { type: typeof ECallConfigEventAction.userOnOtherCall };
  candidate?: IceCandidate;
  deviceOS?: string;
  isAudio?: boolean;
  addRecord?: unknown;
}

/**
 * `ONCONFIGCHANGE`. Mind the senses: in `micToggle` `isEnabled` says that the microphone is on, in
 * `videoToggle` that the camera is off.
 */
export interface CallConfigEvent {
  /**
   * The id of the call that the event is about. Without one the server takes the newest call of the
   * two people, which may be the wrong one for a late event.
   */
  id?: string;
  action: ECallConfigEventAction;
  from: string;
  to: string;
  data?: unknown;
}

/** `REQUEST_TO_ADD_NEW_USER_IN_CALL`. */
export interface CallAddUserRequest {
  id: string;
  to: string;
  from: string;
  isAudioCall: boolean;
  caller: { name: string; profileImage: string };
  otherUsers: string[];
  isNotificationEnabled: true;
  isGroup: true;
}

// What the app is sent.

const flagShape = z.pipe(z.optional(z.unknown()), z.transform(isOn));
const offerShape = z.optional(z.string());

/** The reply to `UPDATE_ACTIVE_CALL`. */
export const openedCallShape = z.object({
  status: z.literal("ok"),
  data: z.object({ id: idShape }),
});

/** `REQUEST`. */
export const incomingRequestShape = z.object({
  from: userNumberShape,
  data: z.object({
    caller: z.object({ name: textShape }),
    isAudioCall: flagShape,
    id: idShape,
    callerOffer: offerShape,
  }),
  caller: z.nullish(z.object({ profileImage: textShape })),
});

/** One entry of `GET_PENDING_CALL`, which lists what still rings, after each connection. */
export const pendingCallShape = z.object({
  from: userNumberShape,
  callerName: textShape,
  callerProfileImage: textShape,
  isAudioCall: flagShape,
  id: idShape,
  callerOffer: offerShape,
});

const descriptionShape = z.object({ type: z.enum(["offer", "answer"]), sdp: z.string() });

const candidateShape = z.object({
  candidate: z.string(),
  sdpMid: z.nullish(z.string()),
  sdpMLineIndex: z.nullish(z.number()),
  usernameFragment: z.nullish(z.string()),
});

/** `CALL`, with the id of the call that it belongs to. */
export const callSignalShape = z.object({
  from: userNumberShape,
  id: textShape,
  sdp: z.optional(z.union([descriptionShape, z.object({ type: z.literal("userOnOtherCall") })])),
  candidate: z.optional(candidateShape),
  isAudio: flagShape,
});
export type IncomingSignal = z.output<typeof callSignalShape>;

/** `ONCONFIGCHANGE`, with the id of the call that it belongs to. */
export const callEventShape = z.looseObject({
  action: z.string(),
  from: userNumberShape,
  id: textShape,
  data: z.nullish(
    z.looseObject({
      isEnabled: z.optional(z.boolean()),
      isCallNotAnswered: z.optional(z.boolean()),
      /** Another phone of the account has answered, or declined. */
      isElsewhere: z.optional(z.boolean()),
      /** The other phone may know nothing of the call any more, and leaves its log to this one. */
      isForgotten: z.optional(z.boolean()),
      userNumber: z.optional(userNumberShape),
    }),
  ),
});
export type IncomingControl = z.output<typeof callEventShape>;
