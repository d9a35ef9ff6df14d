import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { isAppLocked, subscribeToLock } from "@/core/appLock";
import { EListners } from "@/core/channels";
import type { Tutorial } from "@/core/store/types";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import styles from "./help.module.css";

/** Nobody sees the video while the app is in the background or locked. */
function useIsInSight(): boolean {
  const isLocked = useSyncExternalStore(subscribeToLock, isAppLocked);
  const [isAway, setAway] = useState(false);
  useLocalEvent(EListners.appStateListner, (state) => setAway(state !== "active"));
  return !isLocked && !isAway;
}

/** Some browsers start a sound only in answer to a tap. What can't be played says so itself. */
function play(video: HTMLVideoElement | null, setNeedsTap: (needsTap: boolean) => void): void {
  setNeedsTap(false);
  video?.play().catch((error: unknown) => {
    if (error instanceof DOMException && error.name === "NotAllowedError") setNeedsTap(true);
  });
}

interface TutorialVideoProps {
  video: Tutorial;
  isCurrent: boolean;
  /** Whether the phone may fetch the video's beginning. */
  isNear: boolean;
}

/** Plays over and over while its page is the current one. */
export function TutorialVideo({ video, isCurrent, isNear }: TutorialVideoProps) {
  const player = useRef<HTMLVideoElement>(null);
  const [state, setState] = useState<"loading" | "loaded" | "broken">("loading");
  const [needsTap, setNeedsTap] = useState(false);
  const plays = useIsInSight() && isCurrent;

  useEffect(() => {
    if (plays) play(player.current, setNeedsTap);
    else player.current?.pause();
  }, [plays]);

  return (
    <figure className={styles.lesson}>
      <div className={styles.stage}>
        {/* biome-ignore lint/a11y/useMediaCaption: the videos come from outside, without captions */}
        <video
          ref={player}
          src={video.url}
          loop
          playsInline
          disablePictureInPicture
          preload={isNear ? "auto" : "none"}
          aria-label={video.title}
          onLoadedData={() => setState("loaded")}
          onError={() => setState("broken")}
        />
        {state === "loading" && <ActivityIndicator size={32} />}
        {state === "broken" && <p>{translateText("TUTORIAL_NOT_LOADED")}</p>}
        {needsTap && (
          <IconButton
            name="Play"
            size={32}
            label={translateText("PLAY_VIDEO")}
            onClick={() => play(player.current, setNeedsTap)}
          />
        )}
      </div>
      <figcaption className={styles.caption}>
        <h2 dir="auto">{video.title}</h2>
        <p dir="auto">{video.description}</p>
      </figcaption>
    </figure>
  );
}
