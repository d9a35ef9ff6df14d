import { createRecordStore, useStore } from "../createStore";
import { appStore } from "../store";

interface CallState {
  /** A call is in progress. */
  answerdCall: boolean;
  isRequestingCall: boolean;
  currentCallId?: string;
  currentCallUDID: string | null;
  /** The incoming call that waits to be announced or answered. */
  isIncomingCallData: Record<string, unknown> | null;
  callData: Record<string, unknown> | null;
  /** Media flow. A call that ends before they do is logged as missed. */
  isCallConnected: boolean;
  /** The call runs in the device's call service. */
  isNewCall?: boolean;
  isOnVideoCall: boolean;
  isCallUIShown?: boolean;
  /** The call's own layer lies over screens and sheets. */
  isCallLayerVisible: boolean;
  /** Server time as text; empty after the call. */
  callInitiationTime?: string;
  isFromCallPush: boolean;

  PC_CONFIG: RTCConfiguration | null;
  iceServerType?: string;
  streamWidth?: { dimWidth: number; dimHeight: number };
  streamFrameRate?: { frValue: number };
  streamMaxBitrate?: { brValue: number };
  streamResolutionScale?: { rsValue: number };

  currentCallOutoutRout: string | null;
  currentRouteObject: Record<string, unknown> | null;
  selectedOutputRoute: string | null;
  selectedRouteChangedFromApp: boolean;
}

/** The call engine owns this. It lies so low because lock, chat and socket all ask about a call. */
export const callState = createRecordStore<CallState>({
  answerdCall: false,
  isRequestingCall: false,
  currentCallUDID: null,
  isIncomingCallData: null,
  callData: null,
  isCallConnected: false,
  isOnVideoCall: false,
  isCallLayerVisible: false,
  isFromCallPush: false,
  PC_CONFIG: null,
  currentCallOutoutRout: null,
  currentRouteObject: null,
  selectedOutputRoute: null,
  selectedRouteChangedFromApp: true,
});

export function isInCall(): boolean {
  return callState.get().answerdCall;
}

export function useIsInCall(): boolean {
  return useStore(callState, isInCall);
}

/** A call is in progress, and hasn't been left to go on behind the screens. */
export function isCallInFront(): boolean {
  return isInCall() && !appStore.getState().callBackButtonClicked;
}
