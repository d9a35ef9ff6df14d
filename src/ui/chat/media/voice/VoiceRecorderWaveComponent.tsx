import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { recordTimerOf } from "../../message/voiceTimes";
import { AudioPlayer } from "./AudioPlayer";
import styles from "./bar.module.css";

interface WaveProps {
  seconds: number;
  /** False while it records. */
  shouldShowPlayer: boolean;
  path: string | undefined;
}

/** A recording while it runs, and its preview afterwards, in the `--ink` colours around it. */
export function VoiceRecorderWaveComponent({ seconds, shouldShowPlayer, path }: WaveProps) {
  if (shouldShowPlayer) return <AudioPlayer path={path} seconds={seconds} isPreview />;
  return (
    <div className={styles.wave}>
      <Icon name="MicVMD" size={20} className={styles.microphone} />
      <span data-testid="recordTimer">{recordTimerOf(seconds)}</span>
      <span role="status" className={classNames(styles.label, "one-line")}>
        {translateText("RECORDING")}...
      </span>
    </div>
  );
}
