/** The connections of a call that the app runs itself: one to each other person, with the same media. */
import { callState } from "@/core/state/calls";
import { type CallStream, device, type OwnMedia, type Peer, type PeerState } from "@/device";
import { ECallConfigEventAction, EScoketEvents } from "@/wire/enums";
import type { IncomingSignal } from "@/wire/socket/calls";
import { callLine } from "../line";

function videoSettings() {
  const { streamWidth, streamFrameRate, streamMaxBitrate, streamResolutionScale } = callState.get();
  const { dimWidth: width, dimHeight: height } = streamWidth;
  return {
    wishes: { width, height, frameRate: streamFrameRate.frValue },
    limits: {
      maxBitrate: streamMaxBitrate.brValue,
      scaleDownBy: streamResolutionScale.rsValue,
    },
  };
}

export interface PeersEvents {
  onStream(userNumber: string, stream: CallStream): void;
  onState(userNumber: string, state: PeerState): void;
}

export function createPeers(isAudio: boolean, { onStream, onState }: PeersEvents) {
  const peers = new Map<string, Peer>();
  const { wishes, limits } = videoSettings();
  let own: OwnMedia | undefined;
  let isClosed = false;

  async function offerTo(userNumber: string, isRestart = false): Promise<void> {
    const peer = peers.get(userNumber);
    if (isRestart) peer?.configure(await callLine.configuration());
    const sdp = await peer?.createOffer({ isRestart });
    if (sdp && !isClosed) callLine.tell(EScoketEvents.CALL, { to: userNumber, sdp });
  }

  return {
    /** Null when there are none, or the call has ended meanwhile. */
    async openMedia(): Promise<OwnMedia | null> {
      const opened = await device.callMedia.open(isAudio ? undefined : wishes).catch(() => null);
      if (isClosed) opened?.stop();
      else own = opened ?? undefined;
      return isClosed ? null : opened;
    },

    /** The side that was called offers, and the other one only answers. */
    async connect(userNumber: string, offers: boolean): Promise<void> {
      const configuration = await callLine.configuration();
      if (isClosed || peers.has(userNumber)) return;
      const peer = device.callMedia.connect(configuration, {
        onCandidate: (candidate) =>
          callLine.tell(EScoketEvents.CALL, { to: userNumber, candidate }),
        onState: (state) => onState(userNumber, state),
        onStream: (stream) => onStream(userNumber, stream),
      });
      peers.set(userNumber, peer);
      if (own) peer.send(own, limits);
      if (offers) await offerTo(userNumber);
    },

    /** To a phone that may have missed the first offer, or whose answer was missed here. */
    offerAgain: (userNumber: string) => offerTo(userNumber, true),

    async hear({ from, sdp, candidate }: IncomingSignal): Promise<void> {
      const peer = peers.get(from);
      if (candidate) peer?.addCandidate(candidate);
      if (!sdp || sdp.type === ECallConfigEventAction.userOnOtherCall) return;
      if (sdp.type === "offer") peer?.configure(await callLine.configuration());
      const answer = await peer?.receive(sdp);
      if (answer && !isClosed) callLine.tell(EScoketEvents.CALL, { to: from, sdp: answer });
    },

    /**
     * Closes the connection to a dropped person, who could otherwise join late and hear the call
     * without being seen in it.
     */
    remove(userNumber: string): void {
      peers.get(userNumber)?.close();
      peers.delete(userNumber);
    },

    setMicrophone: (isOn: boolean) => own?.setMicrophone(isOn),
    setCamera: (isOn: boolean) => own?.setCamera(isOn),
    switchCamera: async () => own?.switchCamera() ?? true,

    async stats() {
      const [first] = peers.values();
      return (await first?.stats()) ?? [];
    },

    close(): void {
      isClosed = true;
      for (const peer of peers.values()) peer.close();
      peers.clear();
      own?.stop();
    },
  };
}

export type Peers = ReturnType<typeof createPeers>;
