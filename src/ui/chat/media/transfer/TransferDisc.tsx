import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import { ProgressRing } from "./ProgressRing";
import styles from "./transfer.module.css";
import { useDownload } from "./useDownload";

interface DiscProps {
  message: MessageRecord;
  /** What stands in the button's place once the note is here. */
  children?: ReactNode;
}

/** The round download button or ring of a voice note. */
export function TransferDisc({ message, children }: DiscProps) {
  const download = useDownload(message);
  if (!download) return children;
  if (download.isBusy) {
    return (
      <span className={styles.disc}>
        <ProgressRing percent={download.percent} label={translateText(download.status)} hideText />
      </span>
    );
  }
  return (
    <button
      type="button"
      aria-label={translateText(download.status)}
      title={translateText(download.status)}
      data-testid="tapToDownload"
      className={styles.disc}
      onClick={download.start}
    >
      <Icon name="arrow-down" />
    </button>
  );
}
