/*
 * Lays progress over the box while useUpload reports an upload, with a cross to cancel it. After a
 * success it stays briefly at 100 percent, without the cross, and then draws nothing.
 */
import { useEffect, useState } from "react";
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import type { MessageRecord } from "@/wire/records/message";
import { isDisappearing } from "../../bubbles/disappearing/expiry";
import { hasUploadFailed } from "../../message/deliveryMarks";
import { CancelUpload } from "./CancelUpload";
import { ProgressRing } from "./ProgressRing";
import styles from "./transfer.module.css";
import { type Upload, useUpload } from "./useUpload";

const LINGERS_MS = 500;
const DONE: Upload = { status: "SENDING", percent: 100 };

/** Dims an own picture, video or album while it goes out. It fills the nearest positioned box. */
export function UploadOverlay({ message }: { message: MessageRecord }) {
  const upload = useUpload(message);
  const isUnderWay = upload !== undefined;
  // Starts false in a bubble mounted after its upload, so old messages don't flash the finished
  // state.
  const [lingers, setLingers] = useState(isUnderWay);

  useEffect(() => {
    // The end of an upload is noted 500 ms late, and that delay is what keeps the overlay up. An
    // upload that begins again within it clears the timer.
    const timer = setTimeout(() => setLingers(isUnderWay), isUnderWay ? 0 : LINGERS_MS);
    return () => clearTimeout(timer);
  }, [isUnderWay]);

  const isDone = message.isMediaUploaded && !hasUploadFailed(message);
  // A failed or cancelled upload that isn't marked as uploaded skips the lingering and disappears
  // at once.
  const shown = upload ?? (lingers && isDone ? DONE : undefined);
  if (!shown) return null;
  const status = translateText(shown.status);
  return (
    <span
      data-testid="uploadOverlay"
      className={classNames(
        styles.overlay,
        !upload && styles.done,
        isDisappearing(message) && styles.fading,
      )}
    >
      <span className={styles.badge}>
        <ProgressRing percent={shown.percent} label={status} hideText>
          {upload && <CancelUpload message={message} />}
        </ProgressRing>
      </span>
      <span aria-hidden>
        {status}… {shown.percent > 0 && `${shown.percent}%`}
      </span>
    </span>
  );
}
