import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { useMissingText } from "../transfer/useMissingText";
import styles from "./pictures.module.css";

const WORDS = {
  unreadable: "PICTURE_UNREADABLE",
  unplayable: "VIDEO_UNPLAYABLE",
} as const;

/** Fills the place of a picture or a video that can't be shown, and says why. */
export function Absence({ reason }: { reason: "missing" | keyof typeof WORDS }) {
  const missing = useMissingText();
  return (
    <span className={styles.absence}>
      <Icon name="eye-off" />
      {translateText(reason === "missing" ? missing : WORDS[reason])}
    </span>
  );
}
