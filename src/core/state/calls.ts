import type { IncomingCallData } from "../channels/calls";
import { createRecordStore, useStore } from "../createStore";
import { appStore } from "../store";

interface CallState {
  /** A call is in progress. */
  answerdCall: boolean;
  isRequestingCall: boolean;
  currentCallUDID: string | null;
  /** The server's, of the call that is in progress. Empty until it has given one. */
  currentCallId: string;
  /** The server's, of the call that has ended here last. It may still ring on the account's other devices. */
  endedCallId: string;
  /** The incoming call that waits to be announced or answered. */
  isIncomingCallData: IncomingCallData | null;
  /** Sound and picture flow. A call that ends before that is logged as missed. */
  isCallConnected: boolean;
  /** The call runs in the device's call service. */
  isNewCall?: boolean;
  isOnVideoCall: boolean;
  /** A call was placed or accepted. One that only rings isn't: whoever rings could keep an app open that was left. */
  isCallUIShown?: boolean;
  /** The call's own layer lies over screens and sheets. */
  isCallLayerVisible: boolean;

  PC_CONFIG: RTCConfiguration | null;
  iceServerType?: string;
  /** The picture that a call run by the app itself asks of the camera. */
  streamWidth: { dimWidth: number; dimHeight: number };
  streamFrameRate: { frValue: number };
  /** Bits per second. */
  streamMaxBitrate: { brValue: number };
  /** How many times smaller than captured the picture is sent. */
  streamResolutionScale: { rsValue: number };
}

/** The call engine owns this state. It lies on this floor because lock, chat and socket all ask about a call. */
export const callState = createRecordStore<CallState>({
  answerdCall: false,
  isRequestingCall: false,
  currentCallUDID: null,
  currentCallId: "",
  endedCallId: "",
  isIncomingCallData: null,
  isCallConnected: false,
  isOnVideoCall: false,
  isCallLayerVisible: false,
  PC_CONFIG: null,
  streamWidth: { dimWidth: 640, dimHeight: 480 },
  streamFrameRate: { frValue: 15 },
  streamMaxBitrate: { brValue: 500_000 },
  streamResolutionScale: { rsValue: 1 },
});

export function isInCall(): boolean {
  return callState.get().answerdCall;
}

/** The account is in a call, or one waits to be announced: whoever calls now finds the line busy. */
export function isLineTaken(): boolean {
  return isInCall() || callState.get().isIncomingCallData !== null;
}

export function useIsInCall(): boolean {
  return useStore(callState, isInCall);
}

/** A call is in progress, and hasn't been left to go on behind the screens. */
export function isCallInFront(): boolean {
  return isInCall() && !appStore.getState().callBackButtonClicked;
}
