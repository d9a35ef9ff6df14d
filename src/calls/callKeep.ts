/** The system's side of a call: its controls, and where the sound goes. */
import { mayShowChats } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { type AudioRoute, device } from "@/device";
import type { Call } from "./currentCall";
import { runningCall, updateCall } from "./lifecycle";

/** Best first. A phone without an earpiece stays with what it has. */
const PREFERRED = {
  audio: ["Headset", "Bluetooth", "Phone"],
  video: ["Headset", "Bluetooth", "Speaker"],
} as const;

export const isSameRoute = (one: AudioRoute | null, other: AudioRoute) =>
  one?.name === other.name && one.type === other.type;

function defaultRoute(routes: readonly AudioRoute[], isAudio: boolean): AudioRoute | undefined {
  return PREFERRED[isAudio ? "audio" : "video"]
    .map((type) => routes.find((route) => route.type === type))
    .find((route) => route !== undefined);
}

async function setRoute(route: AudioRoute): Promise<void> {
  const call = runningCall();
  if (!call) return;
  await device.callMedia.setAudioRoute(route);
  updateCall(call.key, { route });
}

/** The person's choice holds as long as it is there. */
async function refreshRoutes(): Promise<void> {
  const key = runningCall()?.key;
  if (key === undefined) return;
  const routes = await device.callMedia.getAudioRoutes();
  if (!updateCall(key, { routes })) return;
  const { route = null, isAudio = true } = runningCall() ?? {};
  if (routes.some((other) => isSameRoute(route, other))) return;
  // Sound that was sent to a headset falls silent with it. Before any was, the phone's own choice stands.
  const chosen = defaultRoute(routes, isAudio) ?? (route ? routes[0] : undefined);
  if (chosen) await setRoute(chosen);
  else updateCall(key, { route: routes[0] ?? null });
}

const followRoutes = () => inBackground("Choosing where a call is heard", refreshRoutes());

export const callKeepService = {
  /** The system shows its controls at the lock as well, where nobody is named. */
  showCall({ participants: [{ person }], isAudio }: Call): void {
    device.systemCalls.begin({ name: mayShowChats() ? person.userName : "Yarvo", isAudio });
  },
  startCall(call: Call): void {
    const { isMuted, isCameraOff } = call;
    callKeepService.showCall(call);
    // Otherwise the system would go on showing both as the last call left them.
    device.systemCalls.setMicrophone(!isMuted);
    device.systemCalls.setCamera(!isCameraOff);
  },
  muteCall: (isMuted: boolean) => device.systemCalls.setMicrophone(!isMuted),
  EndCall(): void {
    device.systemCalls.end();
    device.callMedia.forgetAudioRoute();
  },
  getAudioRoutes: () => device.callMedia.getAudioRoutes(),
  setRoute,
  followRoutes,
};
