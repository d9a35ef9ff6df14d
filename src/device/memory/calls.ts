/**
 * Calls without sound, for tests: phones of one process find each other by what their descriptions
 * say, as long as both have a line.
 */
import { createListeners } from "../shared/listeners";
import type {
  AudioRoute,
  CallMedia,
  CallStream,
  OwnMedia,
  Peer,
  PeerEvents,
  SystemCallAction,
  SystemCalls,
} from "../types";
import type { MemoryPermissions } from "./permissions";

/**
 * One end of a call. Two ends are a pair once the `other` of each is the other end, and
 * `isConnected` is set when `meet` finds such a pair with both lines up.
 */
interface MemoryPeer {
  events: PeerEvents;
  isReachable(): boolean;
  sent: CallStream | undefined;
  other?: MemoryPeer;
  isConnected: boolean;
}

/**
 * Shared by the phones of a process, under the id that serves as the description's `sdp`. An entry
 * stays until its peer is closed.
 */
const peers = new Map<string, MemoryPeer>();
let lastId = 0;

const streamNamed = (id: string): CallStream => ({ id, attachTo() {} });

/**
 * Each `receive` sets one half of a pair, so the first call returns early and the second connects.
 * Say "peer 1" offers: "peer 2" receives that and points to it, but 1 doesn't point back yet. Once
 * 1 receives the answer, both do, and both are told. If they agree anew while connected, they get
 * the streams again, but no second "connected".
 */
function meet(peer: MemoryPeer): void {
  const { other } = peer;
  if (other?.other !== peer || !peer.isReachable() || !other.isReachable()) return;
  for (const [one, far] of [
    [peer, other],
    [other, peer],
  ] as const) {
    const isNew = !one.isConnected;
    one.isConnected = true;
    if (far.sent) one.events.onStream(far.sent);
    if (isNew) one.events.onState("connected");
    if (isNew) one.events.onTextReady?.();
  }
}

/** For good, as after a change of networks: the two have to agree on a new way. */
function lose(peer: MemoryPeer): void {
  // The list is built before the loop, so the far end is still at hand after `other` is deleted
  // from the near one. Ends that haven't connected keep their `other`, and can still meet when the
  // line is back.
  for (const one of [peer, peer.other]) {
    if (!one?.isConnected) continue;
    one.isConnected = false;
    delete one.other;
    one.events.onState("disconnected");
  }
}

export interface CallControls {
  /** What the phone has open now: "microphone", "camera". */
  openMedia(): string[];
  /** Cuts the way between phones, and leaves the one to the server. Running calls notice. */
  setCallLine(isUp: boolean): void;
  pressCallControl(action: SystemCallAction): void;
  loseMedia(): void;
  readonly audioRoutes: AudioRoute[];
}

export function createMemoryCalls(
  permissions: MemoryPermissions,
): CallControls & { callMedia: CallMedia; systemCalls: SystemCalls } {
  const own = new Set<MemoryPeer>();
  const open = new Set<{ hasCamera: boolean }>();
  const audioRoutes: AudioRoute[] = [{ name: "Speaker", type: "Speaker" }];
  const routeChanges = createListeners();
  const { add: onMediaLost, tell: loseMedia } = createListeners();
  const { add: onAction, tell: pressCallControl } = createListeners<SystemCallAction>();
  let isUp = true;

  async function openMedia(hasCamera: boolean): Promise<OwnMedia> {
    const needed = hasCamera ? (["microphone", "camera"] as const) : (["microphone"] as const);
    // Thrown before anything is added to `open`, so a refusal leaves nothing switched on.
    if (needed.some((name) => permissions.refused.has(name))) throw new Error("Refused");
    const held = { hasCamera };
    open.add(held);
    let isFront = true;
    return {
      ...streamNamed(`media ${++lastId}`),
      setMicrophone() {},
      setCamera() {},
      async switchCamera() {
        isFront = !isFront;
        return isFront;
      },
      stop: () => void open.delete(held),
    };
  }

  function connect(_configuration: RTCConfiguration, events: PeerEvents): Peer {
    const id = `peer ${++lastId}`;
    const peer: MemoryPeer = {
      events,
      // Asked anew each time: it turns false when this phone's line is cut or the peer is closed.
      isReachable: () => isUp && own.has(peer),
      sent: undefined,
      isConnected: false,
    };
    own.add(peer);
    peers.set(id, peer);
    return {
      send(media) {
        // Only stored. The other end gets it at the next `meet`, so a stream set later needs
        // another exchange of descriptions.
        peer.sent = media;
      },
      configure() {},
      limitVideo() {},
      async createOffer() {
        events.onCandidate({ candidate: id });
        return { type: "offer", sdp: id };
      },
      async receive({ type, sdp }) {
        const other = peers.get(sdp);
        if (!other) throw new Error("Nobody has sent this description");
        peer.other = other;
        meet(peer);
        return type === "offer" ? { type: "answer", sdp: id } : undefined;
      },
      addCandidate() {},
      sayText(text) {
        if (!peer.isConnected) return false;
        // Arrives a microtask later, and `other` is looked up only then: if the pair was cut in
        // between, the text is dropped although this returned true.
        queueMicrotask(() => peer.other?.isReachable() && peer.other.events.onText?.(text));
        return true;
      },
      stats: async () => [],
      close() {
        own.delete(peer);
        peers.delete(id);
        // Has to come before `lose`, which skips ends that aren't connected: so the closing end
        // hears no "disconnected", and the other one does.
        peer.isConnected = false;
        if (peer.other) lose(peer.other);
      },
    };
  }

  return {
    callMedia: {
      open: (video) => openMedia(video !== undefined),
      onMediaLost,
      connect,
      getAudioRoutes: async () => [...audioRoutes],
      setAudioRoute: async () => {},
      forgetAudioRoute() {},
      onAudioRoutesChanged: routeChanges.add,
    },
    systemCalls: {
      begin() {},
      setMicrophone() {},
      setCamera() {},
      end() {},
      onAction,
    },
    audioRoutes,
    pressCallControl,
    loseMedia,
    // One entry for each open medium, so a voice and a video call at once list the microphone
    // twice.
    openMedia: () =>
      [...open].flatMap(({ hasCamera }) => (hasCamera ? ["microphone", "camera"] : ["microphone"])),
    setCallLine(next) {
      // Set before the loop, because `meet` asks `isReachable`, which reads it.
      isUp = next;
      for (const peer of own) {
        if (isUp) meet(peer);
        else lose(peer);
      }
    },
  };
}
