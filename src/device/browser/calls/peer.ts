/*
 * Wraps one `RTCPeerConnection`: own media go out through `send`, and the tracks that arrive are
 * gathered in one stream, which `onStream` hands out and `play` makes audible. Descriptions and
 * candidates are left to `negotiate`, whose methods become part of the result. `send` puts its
 * senders into the media's own set, through which `openMedia` swaps a replaced device's track
 * without a new offer. `close` ends the connection and its sound but leaves the media running,
 * since their owner stops them.
 */
import type { Peer, PeerEvents, PeerState, StatsEntry, VideoLimits } from "../../types";
import { asCallStream, sourceOf } from "./media";
import { negotiate } from "./negotiation";
import type { Routes } from "./routes";

/**
 * States without an entry, such as "connecting", aren't reported.
 */
const STATES: Partial<Record<RTCPeerConnectionState, PeerState>> = {
  connected: "connected",
  disconnected: "disconnected",
  failed: "failed",
};

/**
 * `setParameters` accepts just the object that the latest `getParameters` gave, so that one is
 * changed in place. A `scaleDownBy` of 2 turns 1280 by 720 into 640 by 360.
 */
async function limit(sender: RTCRtpSender, limits: VideoLimits): Promise<void> {
  const parameters = sender.getParameters();
  const [encoding] = parameters.encodings ?? [];
  if (!encoding) return;
  encoding.maxBitrate = limits.maxBitrate;
  encoding.scaleResolutionDownBy = limits.scaleDownBy;
  await sender.setParameters(parameters);
}

export function connectPeer(
  configuration: RTCConfiguration,
  { onCandidate, onState, onStream, onText, onTextReady, onLeaving }: PeerEvents,
  { play }: Routes,
): Peer {
  const connection = new RTCPeerConnection(configuration);
  const received = new MediaStream();
  const stream = asCallStream(received);
  let stopSound: (() => void) | undefined;

  // Both sides agree on the channel beforehand, so that either may open it.
  const channel = onText && connection.createDataChannel("phones", { negotiated: true, id: 0 });
  if (channel) {
    channel.onmessage = ({ data }) => typeof data === "string" && onText(data);
    channel.onopen = () => onTextReady?.();
  }
  const leave = () => onLeaving?.();
  addEventListener("pagehide", leave);

  connection.onconnectionstatechange = () => {
    const state = STATES[connection.connectionState];
    if (state) onState(state);
  };
  connection.ontrack = ({ track }) => {
    received.addTrack(track);
    // A second audio track joins the stream that is playing already, and another player would
    // double the sound.
    if (track.kind === "audio") stopSound ??= play(received);
    onStream(stream);
  };

  /** A browser that can't be limited sends what it thinks right. */
  function limitVideo(limits: VideoLimits): void {
    const picture = connection.getSenders().filter(({ track }) => track?.kind === "video");
    for (const sender of picture) void limit(sender, limits).catch(() => {});
  }

  return {
    send(media, limits) {
      const { stream: sent, senders } = sourceOf(media);
      for (const track of sent.getTracks()) {
        const sender = connection.addTrack(track, sent);
        senders.add(sender);
      }
      // Comes after the tracks were added, because `limitVideo` finds its senders by their track.
      limitVideo(limits);
    },

    limitVideo,

    configure: (next) => connection.setConfiguration(next),

    ...negotiate(connection, onCandidate),

    sayText(text) {
      if (channel?.readyState !== "open") return false;
      channel.send(text);
      return true;
    },

    async stats() {
      const entries: StatsEntry[] = [];
      const report = await connection.getStats();
      report.forEach((entry: StatsEntry) => void entries.push(entry));
      return entries;
    },

    close() {
      removeEventListener("pagehide", leave);
      // The handlers go first, so that nothing is reported once the caller has closed the peer.
      connection.onicecandidate = connection.onconnectionstatechange = connection.ontrack = null;
      if (channel) channel.onmessage = channel.onopen = null;
      connection.close();
      stopSound?.();
    },
  };
}
