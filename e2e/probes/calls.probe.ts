import * as controls from "@/calls/controls";
import { currentCall } from "@/calls/currentCall";
import { callEngine } from "@/core/engines/calls";
import { globalState } from "@/core/globalState";
import { emitModalData } from "@/core/modals";
import { callState } from "@/core/state/calls";
import { dbService } from "@/db";
import { demandPin } from "@/services/lock/lock";
import { showUpdateModal } from "@/services/server/updates";
import { watchTracks } from "./openTracks";

export { liveTracks } from "./openTracks";

const connections: RTCPeerConnection[] = [];

const isLocal = (line: string) => !/^a=candidate:/.test(line) || line.includes(" 127.0.0.1 ");

/**
 * Notes every connection, microphone and camera, and keeps the traffic on loopback: no other address is
 * ever tried.
 */
export function watchConnections(): void {
  watchTracks();
  globalThis.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(configuration?: RTCConfiguration) {
      super(configuration);
      connections.push(this);
    }
    override async addIceCandidate(candidate?: RTCIceCandidateInit | null): Promise<void> {
      if (isLocal(`a=${candidate?.candidate}`)) await super.addIceCandidate(candidate ?? undefined);
    }
    override setRemoteDescription({ type, sdp = "" }: RTCSessionDescriptionInit): Promise<void> {
      return super.setRemoteDescription({
        type,
        sdp: sdp.split("\r\n").filter(isLocal).join("\r\n"),
      });
    }
  };
}

/** Allows only one way: the browser may otherwise stay with a relay that has answered first. */
export function allowOnly(way: "host" | "relay"): void {
  const { iceServers = [] } = callState.get().PC_CONFIG ?? {};
  const PC_CONFIG: RTCConfiguration =
    way === "host" ? { iceServers: [] } : { iceServers, iceTransportPolicy: "relay" };
  callState.set({ PC_CONFIG });
}

/** As when the headset is pulled out in which the phone has its microphone. */
export function unplugMicrophone(): void {
  for (const { track } of connections.at(-1)?.getSenders() ?? []) {
    if (track?.kind !== "audio") continue;
    track.stop();
    track.dispatchEvent(new Event("ended"));
  }
}

export async function dial(userNumber: string, isAudio: boolean): Promise<void> {
  const friend = await dbService.getFriendByNumber(userNumber);
  await (await callEngine.load()).newInitCall(friend, userNumber, isAudio);
}

/** As when somebody logs in to another account, whose PIN is forgotten. */
export function askForPassword(userNumber: string): void {
  emitModalData("ChangePinAlert", true, { userNumber, callBack() {} });
}

/** As when the PIN was changed on another device. */
export const lock = () => demandPin();

/** As when the server no longer serves this version. */
export function showUpdatePage(): void {
  globalState.currentStoreVersion = Number.MAX_SAFE_INTEGER;
  showUpdateModal();
}

export const answer = () => controls.answerCall();
export const hangUp = () => controls.hangUp();
/** As somebody does to whom it is too slow. */
export const switchCameraTwice = () =>
  Promise.all([controls.switchCamera(), controls.switchCamera()]);
export const setMuted = (isMuted: boolean) => controls.setMuted(isMuted);

let lastCall = currentCall.get();
currentCall.subscribe(() => {
  lastCall = currentCall.get() ?? lastCall;
});

/** The one that there was last, also when its screen has closed. */
export function call() {
  const { phase, path, end, since } = lastCall ?? {};
  return { phase, path, end, hasBegun: Boolean(since) };
}

async function statsOf(type: string): Promise<Record<string, unknown>[]> {
  const entries: Record<string, unknown>[] = [];
  const report = await connections.at(-1)?.getStats();
  report?.forEach((entry) => {
    if (entry.type === type) entries.push(entry);
  });
  return entries;
}

/** What the phone hears, in Hz; 0 while it is silent. */
export async function heardPitch(): Promise<number> {
  const track = connections
    .at(-1)
    ?.getReceivers()
    .find((receiver) => receiver.track.kind === "audio")?.track;
  if (!track) return 0;
  const context = new AudioContext();
  const analyser = new AnalyserNode(context, { fftSize: 8192 });
  context.createMediaStreamSource(new MediaStream([track])).connect(analyser);
  await new Promise((resolve) => setTimeout(resolve, 400));
  const levels = new Float32Array(analyser.frequencyBinCount);
  analyser.getFloatFrequencyData(levels);
  const loudest = levels.reduce((best, level, at) => (level > (levels[best] ?? 0) ? at : best), 0);
  const isSilent = (levels[loudest] ?? -200) < -70;
  const pitch = (loudest * context.sampleRate) / analyser.fftSize;
  await context.close();
  return isSilent ? 0 : pitch;
}

export async function decodedFrames(): Promise<number> {
  const streams = await statsOf("inbound-rtp");
  return Math.max(0, ...streams.map(({ framesDecoded }) => Number(framesDecoded ?? 0)));
}

/** The way that the connection takes: "host" or "relay". */
export async function wayOut(): Promise<unknown> {
  const [transport] = await statsOf("transport");
  const pair = (await statsOf("candidate-pair")).find(
    ({ id }) => id === transport?.selectedCandidatePairId,
  );
  const own = (await statsOf("local-candidate")).find(({ id }) => id === pair?.localCandidateId);
  return own?.candidateType;
}

export async function callLog(): Promise<unknown[]> {
  const [logs, notices] = [await dbService.getAllCallLogs(), await dbService.getAllCallMessages()];
  return [
    logs.map(({ status }) => status),
    notices.map(({ content }) => JSON.parse(content).callDuration),
  ];
}
