import type {
  IceCandidate,
  IncomingControl,
  IncomingSignal,
  SessionDescription,
} from "@/wire/socket/calls";
import type { Unsubscribe } from "./shared/listeners";

/** Sound and picture of one person in a call. The phone plays the sound by itself. */
export interface CallStream {
  readonly id: string;
  /** Shows the picture there, muted, in place of whatever the element showed. */
  attachTo(element: HTMLVideoElement): void;
}

/** The own microphone and, in a video call, the camera. */
export interface OwnMedia extends CallStream {
  /** While a track is off it sends silence or black. */
  setMicrophone(isOn: boolean): void;
  setCamera(isOn: boolean): void;
  /** Resolves with whether it is the front camera now, once everybody is sent the other picture. */
  switchCamera(): Promise<boolean>;
  /** Frees microphone and camera. */
  stop(): void;
}

export interface VideoWishes {
  width: number;
  height: number;
  frameRate: number;
}

export interface VideoLimits {
  /** Bits per second. */
  maxBitrate: number;
  /** How many times smaller than captured the picture is sent. */
  scaleDownBy: number;
}

export type PeerState = "connected" | "disconnected" | "failed";

export interface PeerEvents {
  onCandidate(candidate: IceCandidate): void;
  onState(state: PeerState): void;
  /** The other side's sound or picture has come. Again for each track. */
  onStream(stream: CallStream): void;
  /** A line of text on the channel between the two phones. */
  onText?(text: string): void;
  onTextReady?(): void;
  /** The app is being closed: the last moment to say something on that channel. */
  onLeaving?(): void;
}

/** One entry of WebRTC's statistics. */
export type StatsEntry = Record<string, unknown> & { id: string; type: string };

/** Descriptions are dealt with one at a time, and candidates that come before one wait for it. */
export interface Negotiation {
  /** With `isRestart` it looks for a new way to the other phone. */
  createOffer(options?: { isRestart: boolean }): Promise<SessionDescription>;
  /** Resolves with the answer to an offer, and with nothing for an answer. */
  receive(description: SessionDescription): Promise<SessionDescription | undefined>;
  addCandidate(candidate: IceCandidate): void;
}

/** A connection to one other phone. After `close` no event follows. */
export interface Peer extends Negotiation {
  send(media: OwnMedia, limits: VideoLimits): void;
  limitVideo(limits: VideoLimits): void;
  /** Settings for the next search, after the phone has changed networks or the server its relay. */
  configure(configuration: RTCConfiguration): void;
  /** False while the channel isn't open. */
  sayText(text: string): boolean;
  stats(): Promise<StatsEntry[]>;
  close(): void;
}

export interface AudioRoute {
  name: string;
  type: "Phone" | "Speaker" | "Headset" | "Bluetooth" | "BluetoothHFP" | "BluetoothA2DPOutput";
}

/** What a call needs of the phone, whichever way it is run. */
export interface CallMedia {
  /** Without `video` only the microphone. Rejects when one is refused, missing or in use. */
  open(video?: VideoWishes): Promise<OwnMedia>;
  /** A microphone or camera in use was unplugged or forbidden, and there is none to take its place yet. */
  onMediaLost(listener: () => void): Unsubscribe;
  connect(configuration: RTCConfiguration, events: PeerEvents): Peer;
  /**
   * Outputs for sound, the phone's own choice first. A browser has no earpiece, and names its
   * outputs only once the microphone may be used.
   */
  getAudioRoutes(): Promise<AudioRoute[]>;
  setAudioRoute(route: AudioRoute): Promise<void>;
  /** The next call begins with the phone's own output. What is still heard stays where it is. */
  forgetAudioRoute(): void;
  onAudioRoutesChanged(listener: () => void): Unsubscribe;
}

export type SystemCallAction = "hangUp" | "toggleMicrophone" | "toggleCamera";

/** The system's own controls for a call, such as those of a headset or the lock screen. */
export interface SystemCalls {
  /** Shows the call there, and keeps the screen awake. */
  begin(call: { name: string; isAudio: boolean }): void;
  setMicrophone(isOn: boolean): void;
  setCamera(isOn: boolean): void;
  end(): void;
  onAction(listener: (action: SystemCallAction) => void): Unsubscribe;
}

/** The server, as the call service reaches it. */
export interface CallLine {
  /**
   * Rejects when there is no answer. After a lost connection the question is asked again, so it
   * must be safe to repeat.
   */
  ask(event: string, data: object): Promise<unknown>;
  /** In order. What is said while the line is down follows when it is back, unless the call is over. */
  tell(event: string, data: object): void;
  isUp(): boolean;
  /** The settings for finding the other phone, once the server has sent them. */
  configuration(): Promise<RTCConfiguration>;
  /** The server's time. */
  now(): number;
  /** `CALL` and `ONCONFIGCHANGE`, checked. */
  onSignal(listener: (signal: IncomingSignal) => void): Unsubscribe;
  onControl(listener: (event: IncomingControl) => void): Unsubscribe;
}

/** What the call service needs to ring somebody's phones. */
export interface OutgoingCallRecord {
  to: string;
  from: string;
  isAudioCall: boolean;
  pushId: string;
}

export interface IncomingCallRecord {
  id: string;
  from: string;
  /** The account that is called. */
  to: string;
  isAudioCall: boolean;
  callerOffer: string;
}

export type DeviceCallEnd =
  /** Somebody hung up; before an answer the caller, or the callee by declining. */
  | "hungUp"
  | "busy"
  | "onAnotherCall"
  /** Another device of the account has answered or declined. */
  | "elsewhere"
  | "missed"
  /** "Accept" was pressed, and no phone has opened its microphone since. */
  | "notAnswered"
  | "failed"
  | "noMedia";

/** What the call service reports, in the order in which it happens. */
export type DeviceCallEvent =
  | { type: "callId"; id: string }
  | { type: "outgoingLocalPreview"; stream: CallStream }
  | { type: "ringing" }
  /** Comes as the callee accepts, and again once that phone is ready to talk. */
  | { type: "acceptedByReceiver" }
  | { type: "incomingCall"; call: IncomingCallRecord }
  | { type: "accepted" }
  | { type: "localStreamAdded"; stream: CallStream }
  | { type: "streamAdded"; stream: CallStream }
  /** Sound flows, from this server time on. Reported once for each call. */
  | { type: "onGoingCallTimer"; connectionTime: number }
  | { type: "reconnectingCall"; status: boolean }
  /** The other side has its microphone or camera on. */
  | { type: "AudioToggled"; data: boolean }
  | { type: "VideoToggled"; data: boolean }
  /** Too little got through for a call to begin or to go on. Its end follows. */
  | { type: "slowInternetConnection" }
  | { type: "callEnded"; reason: DeviceCallEnd }
  /** For whoever looks into a bad call. */
  | { type: "addDebugLog"; data: string };

/** The phone's own call service: it rings, talks and finds the other phone again by itself. */
export interface DeviceCalls {
  attachLine(line: CallLine): void;
  /** One listener. What happened before there was one follows at once. */
  listen(listener: (event: DeviceCallEvent) => void): void;
  startOutGoingCall(record: OutgoingCallRecord): void;
  /** A call has come over the line. */
  receiveCall(record: IncomingCallRecord): void;
  /** Without a microphone or camera, only the account's only device ends the call: others ring on. */
  onAcceptCall(isOnlyDevice: boolean): void;
  onRejectCall(): void;
  /** Ends an incoming call on this device alone: the account's others ring on. */
  leaveCall(): void;
  endCall(): void;
  toggleAudio(isOn: boolean): void;
  toggleVideo(isOn: boolean): void;
  /** Resolves with whether it is the front camera now. */
  switchCamera(): Promise<boolean>;
  peerConnectionGetStats(): Promise<StatsEntry[]>;
}
