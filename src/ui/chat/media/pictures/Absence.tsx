import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./pictures.module.css";

const WORDS = {
  missing: "FILE_NOT_ON_PHONE",
  unreadable: "PICTURE_UNREADABLE",
  unplayable: "VIDEO_UNPLAYABLE",
} as const;

/** Fills the place of a picture or a video that can't be shown, and says why. */
export function Absence({ reason }: { reason: keyof typeof WORDS }) {
  return (
    <span className={styles.absence}>
      <Icon name="eye-off" />
      {translateText(WORDS[reason])}
    </span>
  );
}
