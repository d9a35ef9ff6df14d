import { useRef, useState } from "react";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import { recordTimerOf } from "../message/voiceTimes";
import { usePauseOnInterruption } from "../session/interruptions";
import styles from "./camera.module.css";

/** Plays a clip at once and up to its end. A tap anywhere pauses it, and goes on. */
export function ClipPlayer({ clip }: { clip: Blob }) {
  const address = useBlobAddress(clip);
  const video = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(() => !isInCall());
  const [{ position, length }, setTimes] = useState({ position: 0, length: 0 });

  usePauseOnInterruption(video);

  /** A browser that wants a tap first refuses. */
  const play = () => video.current?.play().catch(() => setPlaying(false));
  function readTimes({ currentTime, duration }: HTMLVideoElement): void {
    setTimes({ position: currentTime, length: Number.isFinite(duration) ? duration : 0 });
  }

  return (
    <>
      <button
        type="button"
        aria-label={translateText(isPlaying ? "PAUSE_VIDEO" : "PLAY_VIDEO")}
        className={styles.player}
        onClick={() => (isPlaying ? video.current?.pause() : play())}
      >
        {/* biome-ignore lint/a11y/useMediaCaption: the person's own recording has no subtitles */}
        <video
          ref={video}
          src={address}
          playsInline
          disablePictureInPicture
          onPlay={() => setPlaying(true)}
          onPause={() => setPlaying(false)}
          onLoadedData={({ currentTarget }) => {
            readTimes(currentTarget);
            // After a call has ended the recording, the clip stays silent: the call is still
            // ringing.
            if (isPlaying) play();
          }}
          onTimeUpdate={({ currentTarget }) => readTimes(currentTarget)}
          onEnded={({ currentTarget }) => {
            currentTarget.currentTime = 0;
          }}
        />
        {!isPlaying && <Icon name="Play" size={28} className={styles.play} />}
      </button>
      <div className={styles.times}>
        <time>{recordTimerOf(position)}</time>
        <time>{recordTimerOf(length)}</time>
        <i style={{ "--played": `${length ? (100 * position) / length : 0}%` }} />
      </div>
    </>
  );
}
