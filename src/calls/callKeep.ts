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

/** Where the person wants to hear a call: for as long as that is there, and again once it is back. */
let wish: { key: number; route: AudioRoute } | undefined;

async function setRoute(route: AudioRoute): Promise<void> {
  const call = runningCall();
  if (!call) return;
  await device.callMedia.setAudioRoute(route);
  updateCall(call.key, { route });
}

async function chooseRoute(route: AudioRoute): Promise<void> {
  const key = runningCall()?.key;
  if (key !== undefined) wish = { key, route };
  await setRoute(route);
}

async function refreshRoutes(): Promise<void> {
  const key = runningCall()?.key;
  if (key === undefined) return;
  const routes = await device.callMedia.getAudioRoutes();
  if (!updateCall(key, { routes })) return;
  const { route = null, isAudio = true } = runningCall() ?? {};
  const wished = routes.find((it) => wish?.key === key && isSameRoute(wish.route, it));
  const present = routes.find((it) => isSameRoute(route, it));
  const best = wished ?? defaultRoute(routes, isAudio) ?? present;
  if (best && best === present) return;
  // Sound that was sent to a headset falls silent with it. Before any was, the phone's own choice stands.
  const next = best ?? (route ? routes[0] : undefined);
  if (next) await setRoute(next);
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
  setRoute: chooseRoute,
  followRoutes,
};
