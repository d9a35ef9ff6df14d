import { type ReactNode, useEffect, useMemo } from "react";
import { useStore } from "@/core/createStore";
import { useMediaUrl } from "@/core/media/objectUrls";
import { translateText } from "@/core/texts";
import { minutesAndSeconds } from "@/services/texts/formats";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { createPlayback } from "./playback";
import styles from "./player.module.css";

interface PlayerProps {
  /** In the media folder; none while the file isn't there. */
  path: string | undefined;
  /** The recording's length, until the file tells its own. */
  seconds: number;
  /** A recording that is not sent yet: one row, with one time. */
  isPreview?: boolean;
  /** At every start and resumption. */
  onPlay?(): void;
  /** For what may stand over the button, or in its place. */
  wrapButton?(button: ReactNode): ReactNode;
}

/** Drawn in the `--ink` colours of what it stands in. */
export function AudioPlayer({ path, seconds, isPreview = false, onPlay, wrapButton }: PlayerProps) {
  const { url } = useMediaUrl(path);
  const playback = useMemo(() => createPlayback(url), [url]);
  useEffect(() => playback.end, [playback]);
  const { isPlaying, position, duration } = useStore(playback);
  const length = Math.max(duration || seconds, position);
  const left = Math.floor(length) - Math.floor(position);

  const button = (
    <IconButton
      name={isPlaying ? "Pause" : "Play"}
      label={translateText(isPlaying ? "PAUSE_VOICE_NOTE" : "PLAY_VOICE_NOTE")}
      className={styles.button}
      disabled={!url}
      onClick={() => playback.press({ isPreview }) && onPlay?.()}
    />
  );

  return (
    <div dir="ltr" className={classNames(styles.player, isPreview && styles.preview)}>
      <span className={styles.place}>{wrapButton ? wrapButton(button) : button}</span>
      <input
        type="range"
        aria-label={translateText("VOICE_NOTE_POSITION")}
        aria-valuetext={minutesAndSeconds(position)}
        className={styles.slider}
        style={{ "--played": `${length && (100 * position) / length}%` }}
        max={length}
        step="any"
        value={position}
        disabled={!url}
        onChange={({ target }) => playback.seek(target.valueAsNumber)}
        // Dragging the thumb is no swipe to reply.
        onPointerDown={(event) => event.stopPropagation()}
      />
      <span className={styles.times} data-testid="voiceTimes">
        <span>{minutesAndSeconds(isPreview && position === 0 ? length : position)}</span>{" "}
        {!isPreview && <span>{`${position > 0 ? "-" : ""}${minutesAndSeconds(left)}`}</span>}
      </span>
    </div>
  );
}
