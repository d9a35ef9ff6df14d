/** What plays the stickers that move. It loads with the first of them. */
import type { AnimationItem } from "lottie-web";
import { ViewLoadError } from "@/ui/shell/views/lazyView";
import { EStickerExtension } from "@/wire/enums";

const ANIMATED: readonly string[] = [EStickerExtension.JSON, EStickerExtension.LOTTIE];
/** The pose in which an animation rests: how far into it, from 0 to 1. */
const REST = 0.2;

export const isAnimated = (ending: string) => ANIMATED.includes(ending);

export async function loadPlayer() {
  try {
    return (await import("lottie-web/build/player/lottie_light")).default;
  } catch (cause) {
    throw new ViewLoadError(String(cause), { cause });
  }
}

export function rest(animation: AnimationItem): void {
  animation.goToAndStop(animation.totalFrames * REST, true);
}
