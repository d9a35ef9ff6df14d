import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import { ProgressRing } from "./ProgressRing";
import styles from "./transfer.module.css";
import { useDownload } from "./useDownload";
import { useUpload } from "./useUpload";

interface DiscProps {
  message: MessageRecord;
  /** What stands in the button's place once the file is here and sent: a play button, a file's sign. */
  children?: ReactNode;
}

/** The round download button or ring of a voice note or a document. */
export function TransferDisc({ message, children }: DiscProps) {
  const download = useDownload(message);
  const upload = useUpload(message);
  const moving = upload ?? (download?.isBusy ? download : undefined);

  if (moving) {
    return (
      <span className={styles.disc}>
        <ProgressRing percent={moving.percent} label={translateText(moving.status)} hideText />
      </span>
    );
  }
  if (!download) return children;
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
