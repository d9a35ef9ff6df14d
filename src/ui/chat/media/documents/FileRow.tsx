/*
 * Draws the row inside a file's bubble and decides what a press on it does. The download, the
 * upload and the presence of the file are read from hooks, and together they choose the icon or
 * ring, the small line of text and the action. An upload takes precedence over a download, and the
 * file opens only when neither is there.
 */
import { inBackground } from "@/core/debugLog";
import { getFileExtension } from "@/core/helpers/files";
import { lettersOf, RUNS_LEFT } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import { BubbleMeta } from "../../bubbles/marks/BubbleMeta";
import { askToCancel } from "../../bubbles/resend/failedMessage";
import { useChatSession } from "../../session/context";
import { ProgressRing } from "../transfer/ProgressRing";
import transfer from "../transfer/transfer.module.css";
import { useDownload } from "../transfer/useDownload";
import { useMediaFileReady } from "../transfer/useMediaFileReady";
import { useMissingText } from "../transfer/useMissingText";
import { useUpload } from "../transfer/useUpload";
import styles from "./bubble.module.css";

/**
 * Enough for an ending such as .docx and a few letters before it.
 */
const KEPT_LETTERS = 8;

/** Shortened in the middle, so that the ending stays. */
function FileName({ name }: { name: string }) {
  // Splits into letters first, so that the cut is counted in those and not in string units.
  const letters = lettersOf(name);
  // For "quarterly-report.pdf" this is "port.pdf", and the part that may be shortened is
  // "quarterly-re". A name of eight letters or fewer is normally kept whole.
  const end = letters.slice(-KEPT_LETTERS).join("");
  // Two halves of an Arabic word would stand in the wrong order.
  const kept = RUNS_LEFT.test(end) ? getFileExtension(name) : end;
  // The full name is there once for screen readers; the two visible pieces are hidden from them,
  // or the name would be read twice.
  return (
    <b dir="ltr" className={styles.name}>
      <span className="unseen">{name}</span>
      <span aria-hidden dir="auto">
        {name.slice(0, name.length - kept.length)}
      </span>
      <span aria-hidden>{kept}</span>
    </b>
  );
}

interface RowProps {
  message: MessageRecord;
  icon: IconName;
  name: string;
  /** Under the name, while there is nothing to say of a transfer. */
  detail: string;
  /**
   * Called only when there is nothing left to upload or download.
   */
  onOpen(): void;
}

/** The face of a file's bubble: one button, which fetches the file or cancels its sending, and then opens it. */
export function FileRow({ message, icon, name, detail, onOpen }: RowProps) {
  const session = useChatSession();
  const download = useDownload(message);
  const upload = useUpload(message);
  // An idle download isn't moving: it gets the arrow to start it, not the ring.
  const moving = upload ?? (download?.isBusy ? download : undefined);
  const isReady = useMediaFileReady(message);
  const missing = useMissingText();
  // Undefined only when no transfer has anything to say and the file is ready; then `detail` is
  // shown. Without a transfer and without a file, the text for a missing one appears.
  const status = (moving ?? download)?.status ?? (isReady ? undefined : missing);

  // Follows the same order as the icons. A press during a busy download does nothing, while one
  // during an upload asks to cancel it.
  function press(): void {
    if (upload) inBackground("Cancelling an upload", askToCancel(session, message));
    else if (!download) onOpen();
    else if (!download.isBusy) download.start();
  }

  return (
    <>
      <button type="button" className={styles.file} onClick={press}>
        <span className={transfer.disc}>
          {moving ? (
            <ProgressRing percent={moving.percent} label={translateText(moving.status)} hideText>
              {upload && <Icon name="close" size={14} />}
            </ProgressRing>
          ) : (
            <Icon name={download ? "arrow-down" : icon} size={22} />
          )}
        </span>
        <span className="grow">
          <FileName name={name} />
          <small>{status ? translateText(status) : detail}</small>
        </span>
      </button>
      <div className={styles.meta}>
        <BubbleMeta message={message} />
      </div>
    </>
  );
}
