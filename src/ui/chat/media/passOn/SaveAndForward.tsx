import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { setForwardMessage } from "@/services/menus/messageActions";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { isNoteToSelf } from "../../message/states";
import { useMediaFileReady } from "../transfer/useMediaFileReady";
import styles from "./passOn.module.css";
import { mayPassOn, saveMedia } from "./saveMedia";

const TICK_STAYS_MS = 3000;

function DownloadToGalleryButton({ message }: { message: MessageRecord }) {
  // Counted, so that a second save keeps the tick for the whole time again.
  const [saves, setSaves] = useState(0);
  useEffect(() => {
    if (saves === 0) return;
    const timer = setTimeout(() => setSaves(0), TICK_STAYS_MS);
    return () => clearTimeout(timer);
  }, [saves]);

  async function save(): Promise<void> {
    if (!(await saveMedia(message))) return;
    setSaves((count) => count + 1);
    device.vibration.smallVibrate("keyTap");
  }

  return (
    <IconButton
      name={saves > 0 ? "check" : "Save-01"}
      label={translateText(saves > 0 ? "SAVED" : "SAVE")}
      className={classNames(styles.round, saves > 0 && styles.saved)}
      onClick={() => inBackground("Saving a file", save())}
    />
  );
}

function Buttons({ message }: { message: MessageRecord }) {
  if (!useMediaFileReady(message)) return null;
  return (
    <span className={styles.beside}>
      <DownloadToGalleryButton message={message} />
      {!message.isMine && (
        <IconButton
          name="forward"
          label={translateText("FORWARD")}
          className={styles.round}
          onClick={() => setForwardMessage(message)}
        />
      )}
    </span>
  );
}

/** For a frame's `beside`: with a received file that may be passed on, and in the note to self. */
export function SaveAndForward({ message }: { message: MessageRecord }) {
  // One press would save only the first picture of an album. The viewer saves each.
  if (message.type === EMsgTypes.multiImages) return null;
  const isOffered = mayPassOn(message) && (!message.isMine || isNoteToSelf(message));
  return isOffered && <Buttons message={message} />;
}
