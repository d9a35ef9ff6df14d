import { ECallConfigEventAction, EScoketEvents } from "@/wire/enums";
import { isOn, parseJson, recordFrom } from "@/wire/json";
import type { IceCandidate, IncomingSignal, SessionDescription } from "@/wire/socket/calls";
import type {
  CallLine,
  CallMedia,
  DeviceCallEnd,
  DeviceCallEvent,
  OwnMedia,
  Peer,
  PeerState,
  StatsEntry,
} from "../types";
import { watchTrickle } from "./trickle";

/** What its two phones say to each other without the server. */
const HANG_UP = "endCall";
/** From an app that is being closed, which won't see to the call's end any more. */
const LEAVING = "appClosed";

/** A connection that is closed at once takes its last word with it. */
const LAST_WORD_MS = 300;

const VIDEO = { width: 1280, height: 720, frameRate: 30 };
const MAX_BITRATE = 1_500_000;
/** A new line is narrow at first, and a large picture would take seconds to get through. */
const STARTS_SMALLER_MS = 3000;
/** A phone that changes networks needs a few seconds, and one in a tunnel a little more. */
const SEEKS_FOR_MS = 30_000;
const SEEKS_EVERY_MS = 3000;
/** From the answer to the first sound. */
const CONNECTS_WITHIN_MS = 30_000;

export interface SessionStart {
  /** The other person. */
  other: string;
  isAudio: boolean;
  /** The caller makes the offers, also when the phones look for each other anew. */
  isOutgoing: boolean;
}

export interface SessionTools {
  line: CallLine;
  media: CallMedia;
  say(event: DeviceCallEvent): void;
  onEnd(reason: DeviceCallEnd): void;
}

/** The talking part of one call: media, the way to the other phone, and finding it again. */
export function createSession(start: SessionStart, { line, media, say, onEnd }: SessionTools) {
  const { other, isAudio, isOutgoing } = start;
  /** Candidates are held until the other phone is known, since nobody could be told of them. */
  let held: IceCandidate[] | undefined = [];
  let own: OwnMedia | undefined;
  let offered: SessionDescription | undefined;
  let peer: Peer | undefined;
  let connectedAt: number | undefined;
  let isOver = false;
  let isLeftAlone = false;
  let deadline: ReturnType<typeof setTimeout> | undefined;
  let seeking: ReturnType<typeof setInterval> | undefined;
  /** While the phones aren't connected. */
  let trickle: ReturnType<typeof watchTrickle> | undefined;
  const isEnabled = { AudioToggled: true, VideoToggled: !isAudio };

  const signal = (content: { sdp: SessionDescription } | { candidate: IceCandidate }) =>
    line.tell(EScoketEvents.CALL, { to: other, ...content });

  const stats = async (): Promise<StatsEntry[]> => (await peer?.stats()) ?? [];

  function stopWaiting(): void {
    clearTimeout(deadline);
    trickle?.stop();
    trickle = undefined;
  }

  function close(wordMs = 0): void {
    isOver = true;
    stopWaiting();
    clearInterval(seeking);
    own?.stop();
    if (wordMs > 0) setTimeout(() => peer?.close(), wordMs);
    else peer?.close();
  }

  function giveUpAfter(ms: number): void {
    stopWaiting();
    deadline = setTimeout(() => onEnd("failed"), ms);
    trickle = watchTrickle(stats);
  }

  const note = (data: string) => say({ type: "addDebugLog", data });

  /** Only the caller offers, so that two offers never meet. */
  async function seek(): Promise<void> {
    if (!isOutgoing || !peer) return;
    note(line.isUp() ? "looking for the other phone" : "no line to the server");
    if (!line.isUp()) return;
    peer.configure(await line.configuration());
    const sdp = await peer.createOffer({ isRestart: true }).catch(() => undefined);
    if (sdp && seeking) signal({ sdp });
  }

  function onState(state: PeerState): void {
    // While the last word leaves, this phone no longer looks for the other one.
    if (isOver) return;
    note(state);
    if (state === "connected") {
      stopWaiting();
      clearInterval(seeking);
      if (seeking) say({ type: "reconnectingCall", status: false });
      seeking = undefined;
      if (connectedAt !== undefined) return;
      connectedAt = performance.now();
      say({ type: "onGoingCallTimer", connectionTime: line.now() });
      setTimeout(() => {
        if (!isOver) peer?.limitVideo({ maxBitrate: MAX_BITRATE, scaleDownBy: 1 });
      }, STARTS_SMALLER_MS);
    } else if (!seeking && connectedAt !== undefined) {
      say({ type: "reconnectingCall", status: true });
      giveUpAfter(SEEKS_FOR_MS);
      seeking = setInterval(seek, SEEKS_EVERY_MS);
      void seek();
    }
  }

  function tellSwitch(type: keyof typeof isEnabled): void {
    peer?.sayText(JSON.stringify({ type, data: !isEnabled[type] }));
  }

  function onText(text: string): void {
    if (text === LEAVING) isLeftAlone = true;
    if (text === HANG_UP || text === LEAVING) onEnd("hungUp");
    const { type, data } = recordFrom(parseJson(text));
    if (type === "AudioToggled" || type === "VideoToggled") say({ type, data: !isOn(data) });
  }

  return {
    /** Opens microphone and camera. False when there are none, or it is too late. */
    async open(): Promise<boolean> {
      const opened = await media.open(isAudio ? undefined : VIDEO).catch(() => undefined);
      if (isOver) opened?.stop();
      if (isOver || !opened) return false;
      own = opened;
      own.setMicrophone(isEnabled.AudioToggled);
      own.setCamera(isEnabled.VideoToggled);
      say({ type: isOutgoing ? "outgoingLocalPreview" : "localStreamAdded", stream: own });
      return true;
    },

    /**
     * Builds the connection. To be called once the server has answered: each connection to it brings new settings
     * for finding the other phone, and the former relay may be gone.
     */
    async connect(): Promise<void> {
      const configuration = await line.configuration();
      if (isOver || !own) return;
      peer = media.connect(configuration, {
        onState,
        onText,
        onStream: (stream) => say({ type: "streamAdded", stream }),
        onLeaving: () => void peer?.sayText(LEAVING),
        onTextReady: () => (["AudioToggled", "VideoToggled"] as const).forEach(tellSwitch),
        onCandidate: (candidate) => (held ? held.push(candidate) : signal({ candidate })),
      });
      const { iceServers = [], iceTransportPolicy = "all" } = configuration;
      note(`relays: ${iceServers.length}, ways: ${iceTransportPolicy}`);
      peer.send(own, { maxBitrate: MAX_BITRATE, scaleDownBy: 2 });
    },

    async offer(): Promise<string | undefined> {
      offered = await peer?.createOffer();
      return offered?.sdp;
    },

    /** What the other phone said while this one was off the line is lost, and has to be said again. */
    async offerAgain(): Promise<void> {
      if (connectedAt !== undefined) return;
      const sdp = held ? offered : await peer?.createOffer({ isRestart: true });
      if (sdp && !isOver) signal({ sdp });
    },

    /** The other phone is known from now on. */
    begin(): void {
      for (const candidate of held ?? []) signal({ candidate });
      held = undefined;
      giveUpAfter(CONNECTS_WITHIN_MS);
    },

    async hear({ sdp, candidate }: Pick<IncomingSignal, "sdp" | "candidate">): Promise<void> {
      if (candidate) peer?.addCandidate(candidate);
      if (!sdp || sdp.type === ECallConfigEventAction.userOnOtherCall) return;
      if (connectedAt !== undefined && sdp.type === "offer") {
        peer?.configure(await line.configuration());
      }
      const answer = await peer?.receive(sdp);
      if (answer && !isOver) signal({ sdp: answer });
    },

    toggle(type: keyof typeof isEnabled, isOn: boolean): void {
      isEnabled[type] = isOn;
      if (type === "AudioToggled") own?.setMicrophone(isOn);
      else own?.setCamera(isOn);
      tellSwitch(type);
    },

    switchCamera: async () => own?.switchCamera() ?? true,
    stats,
    /** The other phone is being looked for, or has gone. */
    isLost: () => seeking !== undefined || isLeftAlone,
    /** The phones hear from each other, but too little for a call. */
    isTooSlow: () => trickle?.isTooSlow() ?? false,
    talkedFor: () => connectedAt && performance.now() - connectedAt,

    /** Reaches the other phone also while the server can't be reached. */
    hangUp(): void {
      close(peer?.sayText(HANG_UP) ? LAST_WORD_MS : 0);
    },
    close: () => close(),
  };
}

export type Session = ReturnType<typeof createSession>;
