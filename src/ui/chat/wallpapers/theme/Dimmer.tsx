/*
 * Draws the slider that dims the wallpaper and reports the thumb's position in pixels together
 * with the opacity it stands for.
 */
import { useState } from "react";
import { translateText } from "@/core/texts";
import type { Dimmer as Dimming } from "./draft";
import styles from "./theme.module.css";

/** The thumb travels from one end of the track to the other. */
const THUMB = 20;

interface DimmerProps {
  value: Dimming;
  disabled: boolean;
  onChange(value: Dimming): void;
}

export function Dimmer({ value, disabled, onChange }: DimmerProps) {
  // The measured width of the slider in pixels. It is 0 until the input is mounted, and the lower
  // bound of 0 on max keeps the range from turning negative then.
  const [track, setTrack] = useState(0);
  return (
    <label className={styles.dimmer}>
      <span>{translateText("DIM_WALLPAPER")}</span>
      <input
        ref={(input) => setTrack(input?.clientWidth ?? 0)}
        type="range"
        max={Math.max(track - THUMB, 0)}
        value={value.thumbPosition}
        disabled={disabled}
        onChange={({ target }) => {
          const thumbPosition = target.valueAsNumber;
          // On a slider 300 wide the range ends at 280: position 150 gives 150 / 300 = 0.5, and
          // the far end gives 280 / 300, about 0.93, so the picture never turns fully black.
          onChange({ thumbPosition, opacity: thumbPosition / target.clientWidth });
        }}
      />
    </label>
  );
}
