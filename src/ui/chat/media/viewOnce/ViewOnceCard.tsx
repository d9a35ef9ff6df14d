/*
 * Draws the card that stands in a chat for a view-once photo or video. The card keeps no state:
 * its sign, its subtitle and what a tap does all follow from the message's viewOnceViewed mark and
 * from the download, if one is passed. The three must agree, so a new state has to be handled in
 * each.
 */
import { type TextKey, translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { ProgressRing } from "../transfer/ProgressRing";
import type { Download } from "../transfer/useDownload";
import styles from "./viewOnce.module.css";

interface CardProps {
  message: MessageRecord;
  download?: Download | undefined;
  onOpen?(): void;
}

/**
 * The opened mark wins over a download, and the offer to open is left for when neither applies.
 */
function subtitleOf({ message, download }: CardProps): TextKey {
  if (message.metaData.viewOnceViewed) return "OPENED";
  return download?.status ?? "OPEN_TO_VIEW_ONCE";
}

function Sign({ message, download }: CardProps) {
  if (download?.isBusy) {
    const label = translateText(download.status);
    return <ProgressRing percent={download.percent} label={label} size={32} hideText />;
  }
  // A download that isn't busy waits for a tap, which starts it.
  if (download) return <Icon name="arrow-down" size={20} label={translateText("VIEW_ONCE")} />;
  return <Icon name={message.metaData.viewOnceViewed ? "ViewOnceDisabled" : "ViewOnce"} />;
}

/** Stands for a received view-once photo or video, of which it never shows a pixel. */
export function ViewOnceImageButton(props: CardProps) {
  const { message, download, onOpen } = props;
  const isOpened = message.metaData.viewOnceViewed === true;
  // With no onTap the button does nothing: while a download is busy, and once the message has been
  // opened. Otherwise an idle download is started first, and onOpen gets its turn when there is no
  // download.
  const onTap = download?.isBusy || isOpened ? undefined : (download?.start ?? onOpen);
  return (
    // Not `disabled`, which would keep a held press from reaching the bubble.
    <button
      type="button"
      aria-disabled={!onTap}
      data-testid="viewOnceCard"
      className={classNames(styles.card, isOpened && styles.opened)}
      onClick={onTap}
    >
      <span className={styles.sign}>
        <Sign {...props} />
      </span>
      <span className="grow">
        <b>{translateText(message.type === EMsgTypes.video ? "VIDEO" : "PHOTO")}</b>
        <small>{translateText(subtitleOf(props))}</small>
      </span>
    </button>
  );
}
