/*
 * Plays a sticker's animation data in a span. The effect loads the player and the text side by
 * side, builds the animation without starting it, and lets `play` choose between motion and the
 * resting pose. The cleanup destroys the animation whenever the content changes or the view goes.
 */
import type { AnimationItem } from "lottie-web";
import { useEffect, useEffectEvent, useRef } from "react";
import { EListners } from "@/core/channels";
import { isMotionWelcome } from "@/ui/kit/motion";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { loadPlayer, rest } from "./player";
import styles from "./stickers.module.css";

interface AnimationProps {
  content: Blob;
  /** Plays on and on, and heeds `toggleStickerAnimation`. */
  isEndless: boolean;
  onBroken(error: unknown): void;
}

function play(animation: AnimationItem): void {
  // An endless animation loops and doesn't complete, so this brings back to its resting pose only
  // one that plays once.
  animation.addEventListener("complete", () => rest(animation));
  if (isMotionWelcome()) animation.play();
  else rest(animation);
}

export function Animation({ content, isEndless, onBroken }: AnimationProps) {
  const place = useRef<HTMLSpanElement>(null);
  const player = useRef<AnimationItem>(undefined);
  // An effect event, so that a new `onBroken` from the parent's render doesn't restart the
  // animation.
  const refuse = useEffectEvent(onBroken);

  useEffect(() => {
    let isCurrent = true;
    async function start(): Promise<void> {
      const [lottie, text] = await Promise.all([loadPlayer(), content.text()]);
      // The view may have gone or got other content while the two loaded. Its cleanup has already
      // run then, and would never destroy an animation built now.
      if (!isCurrent || !place.current) return;
      player.current = lottie.loadAnimation({
        container: place.current,
        renderer: "svg",
        loop: isEndless,
        autoplay: false,
        // The player changes the data that it plays, so each view reads its own copy.
        animationData: JSON.parse(text),
      });
      play(player.current);
    }
    start().catch((error: unknown) => isCurrent && refuse(error));
    return () => {
      isCurrent = false;
      player.current?.destroy();
      player.current = undefined;
    };
  }, [content, isEndless]);

  useLocalEvent(EListners.toggleStickerAnimation, (command) => {
    if (isEndless) player.current?.[command === "PAUSE" ? "pause" : "play"]();
  });
  return <span ref={place} className={styles.drawing} />;
}
