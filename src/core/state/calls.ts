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
  /** The call goes on behind other screens. Follows `callBackButtonClicked` of the store. */
  isBackButtonClicked: boolean;
  isAnsweredCallTimeout?: ReturnType<typeof setTimeout>;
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
  eventEmitterEvent?: EventTarget;
}

export const callState: CallState = {
  answerdCall: false,
  isRequestingCall: false,
  currentCallUDID: null,
  isIncomingCallData: null,
  callData: null,
  isCallConnected: false,
  isOnVideoCall: false,
  isBackButtonClicked: false,
  isFromCallPush: false,
  PC_CONFIG: null,
  currentCallOutoutRout: null,
  currentRouteObject: null,
  selectedOutputRoute: null,
};
