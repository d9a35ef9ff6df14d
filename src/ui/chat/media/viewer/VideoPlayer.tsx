import { type SyntheticEvent, useEffect, useRef, useState } from "react";
import { alertService } from "@/core/alerts";
import { useMediaUrl } from "@/core/media/objectUrls";
import { isCallInFront, isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { MOST_PIXELS } from "@/device/shared/pictures";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import { recordTimerOf } from "../../message/voiceTimes";
import { usePauseOnInterruption } from "../../session/interruptions";
import { Absence } from "../pictures/Absence";
import styles from "./viewer.module.css";

interface PlayerProps {
  path: string;
  /** The video starts as soon as this holds and it has loaded, and stops when it holds no more. */
  playsAtOnce: boolean;
  onLoaded(seconds: number): void;
  /** This browser can't show the video, and says so in its place. */
  onUnplayable(): void;
  onPlay(): void;
}

function play(video: HTMLVideoElement | null): void {
  // A call's window has just come over it. Once that has gone, a view-once video starts, and any other at a tap.
  if (isCallInFront()) return;
  if (isInCall()) alertService.show(translateText("CANT_PLAY_A_VIDEO_DURING_CALL"));
  // A browser that wants a tap first refuses, and the video stays at its play button.
  else video?.play().catch(() => {});
}

/** The browser's own controls would offer a download, and a window that floats over the lock. */
export function VideoPlayer(props: PlayerProps) {
  const { path, playsAtOnce, onLoaded, onUnplayable, onPlay } = props;
  const { status, url } = useMediaUrl(path);
  const video = useRef<HTMLVideoElement>(null);
  const [isBroken, setBroken] = useState(false);
  const [isPlaying, setPlaying] = useState(false);
  const [length, setLength] = useState<number>();
  const [position, setPosition] = useState(0);
  const isLoaded = length !== undefined;
  usePauseOnInterruption(video);

  useEffect(() => {
    if (!playsAtOnce || !isLoaded) return;
    play(video.current);
    return () => video.current?.pause();
  }, [playsAtOnce, isLoaded]);

  function giveUp(): void {
    setBroken(true);
    onUnplayable();
  }

  function take({ currentTarget }: SyntheticEvent<HTMLVideoElement>): void {
    const { videoWidth, videoHeight, duration } = currentTarget;
    // A browser that lacks the picture's codec would play the sound alone.
    if (videoWidth === 0 || videoWidth * videoHeight > MOST_PIXELS) {
      // Unloaded at once, before it takes the memory of a frame.
      currentTarget.removeAttribute("src");
      currentTarget.load();
      giveUp();
      return;
    }
    setLength(Number.isFinite(duration) ? duration : 0);
    onLoaded(duration);
  }

  function seek(seconds: number): void {
    if (video.current) video.current.currentTime = seconds;
    setPosition(seconds);
  }

  if (isBroken) return <Absence reason="unplayable" />;
  if (!url) return status === "missing" && <Absence reason="missing" />;
  const toggle = () => (isPlaying ? video.current?.pause() : play(video.current));
  return (
    <>
      {/* biome-ignore lint/a11y/useMediaCaption: people's own clips have none */}
      <video
        ref={video}
        src={url}
        preload="metadata"
        playsInline
        disablePictureInPicture
        disableRemotePlayback
        onLoadedMetadata={take}
        onError={giveUp}
        onPlay={() => {
          setPlaying(true);
          onPlay();
        }}
        onPause={() => setPlaying(false)}
        onEnded={() => seek(0)}
        onTimeUpdate={({ currentTarget }) => setPosition(currentTarget.currentTime)}
      />
      <IconButton
        {...marksFocus}
        name={isPlaying ? "Pause" : "Play"}
        label={translateText(isPlaying ? "PAUSE_VIDEO" : "PLAY_VIDEO")}
        className={classNames(styles.play, isPlaying && styles.chrome)}
        onClick={toggle}
      />
      <div {...marksFocus} className={classNames(styles.chrome, styles.controls)}>
        <time>{recordTimerOf(position)}</time>
        <input
          type="range"
          aria-label={translateText("VIDEO_POSITION")}
          aria-valuetext={recordTimerOf(position)}
          max={length ?? 0}
          step="any"
          value={position}
          style={{ "--played": `${length ? (100 * position) / length : 0}%` }}
          onChange={({ currentTarget }) => seek(currentTarget.valueAsNumber)}
        />
        <time>{recordTimerOf(length ?? 0)}</time>
      </div>
    </>
  );
}
