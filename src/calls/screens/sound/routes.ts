/** The places where a call can be heard, as the speaker button offers them. */

import { translateText } from "@/core/texts";
import type { AudioRoute } from "@/device";
import type { IconName } from "@/ui/kit/icons/Icon";

const toFront = (routes: readonly AudioRoute[], type: AudioRoute["type"]) =>
  routes.toSorted((a, b) => Number(b.type === type) - Number(a.type === type));

/** Nobody holds a video call to the ear, nor a phone that a headset is plugged into. */
export function offeredRoutes(routes: readonly AudioRoute[], isAudio: boolean): AudioRoute[] {
  const withoutPhone = routes.filter(({ type }) => type !== "Phone");
  if (!isAudio) return withoutPhone;
  const hasHeadset = routes.some(({ type }) => type === "Headset");
  if (routes.length > 2 && hasHeadset) return toFront(withoutPhone, "Headset");
  return toFront(routes, "Phone");
}

const ICONS: Partial<Record<AudioRoute["type"], IconName>> = {
  Speaker: "volume-high",
  Phone: "phone-portrait-outline",
  Headset: "Headset-01",
};

export const iconOf = ({ type }: AudioRoute): IconName => ICONS[type] ?? "bluetooth";

/** A headset is listed once for its ears and once for its mouth. */
const deviceName = (name: string) => name.replace("Microphone", "").trim();

/** `routes`: the places among which this one is listed. */
export function textsOf(
  { name, type }: AudioRoute,
  routes: readonly AudioRoute[],
): { title: string; subtitle: string } {
  if (type === "Speaker") {
    // Only their names tell the several speakers of a computer apart.
    const isAlone = routes.filter((route) => route.type === type).length < 2;
    return {
      title: isAlone ? translateText("AUDIO_ROUTE_SPEAKER") : deviceName(name),
      subtitle: translateText("AUDIO_ROUTE_LOUDSPEAKER"),
    };
  }
  if (type === "Phone") {
    return {
      title: translateText("AUDIO_ROUTE_PHONE"),
      subtitle: translateText("AUDIO_ROUTE_EARPIECE"),
    };
  }
  const kind = type === "Headset" ? "AUDIO_ROUTE_WIRED" : "AUDIO_ROUTE_BLUETOOTH";
  return { title: deviceName(name), subtitle: translateText(kind) };
}
