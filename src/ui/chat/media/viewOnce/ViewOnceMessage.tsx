/*
 * Shows a view-once message as a bubble, joining the message's download to a card that starts it
 * or, with nothing left to download, opens the media viewer.
 */
import { inBackground } from "@/core/debugLog";
import { BubbleFrame } from "../../bubbles/frame/BubbleFrame";
import type { BubbleProps } from "../../bubbles/frame/bubbleProps";
import { BubbleMeta } from "../../bubbles/marks/BubbleMeta";
import { openMediaViewer } from "../../bubbles/pictures/openMediaViewer";
import { useDownload } from "../transfer/useDownload";
import { ViewOnceImageButton } from "./ViewOnceCard";
import styles from "./viewOnce.module.css";

export function ViewOnceMessage(props: BubbleProps) {
  const { message } = props;
  const download = useDownload(message);
  // A tap handler can't await the promise of the opening, so it is handed on under a label.
  const open = () => inBackground("Opening a view-once message", openMediaViewer(message));
  return (
    <BubbleFrame {...props}>
      <div className={styles.row}>
        <ViewOnceImageButton message={message} download={download} onOpen={open} />
        <BubbleMeta message={message} />
      </div>
    </BubbleFrame>
  );
}
