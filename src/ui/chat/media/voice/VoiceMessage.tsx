/*
 * Draws a voice message as a bubble: the player, a line below it, and the message's marks. The
 * upload is looked up once in `VoiceMessage` and decides both what surrounds the play button and
 * what stands below, so the ring and its cancel button come and go together. Without an upload,
 * the button goes to `TransferDisc` and the line below to `Remark`.
 */
import type { ReactNode } from "react";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { mediaStateOf } from "@/messaging/media";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import { BubbleFrame } from "../../bubbles/frame/BubbleFrame";
import type { BubbleProps } from "../../bubbles/frame/bubbleProps";
import { BubbleMeta } from "../../bubbles/marks/BubbleMeta";
import { askToCancel } from "../../bubbles/resend/failedMessage";
import { useChatSession } from "../../session/context";
import { ProgressRing } from "../transfer/ProgressRing";
import { TransferDisc } from "../transfer/TransferDisc";
import { useMediaFileReady } from "../transfer/useMediaFileReady";
import { useMissingText } from "../transfer/useMissingText";
import { type Upload, useUpload } from "../transfer/useUpload";
import styles from "./player.module.css";
import { VoicePlayer } from "./VoicePlayer";

interface TransferProps {
  message: MessageRecord;
  /**
   * Undefined when the message isn't being uploaded.
   */
  upload: Upload | undefined;
  children: ReactNode;
}

/** An own note can be played while it goes up, so that ring lies around the button. */
function WithTransfer({ message, upload, children }: TransferProps) {
  if (!upload) return <TransferDisc message={message}>{children}</TransferDisc>;
  return (
    <>
      {children}
      <span className={styles.ring}>
        <ProgressRing percent={upload.percent} label={translateText(upload.status)} hideText />
      </span>
    </>
  );
}

/** The ring's cross. It stands below, since the play button is in the middle. */
function CancelButton({ message }: { message: MessageRecord }) {
  const session = useChatSession();
  return (
    <button
      type="button"
      className={classNames(styles.remark, styles.cancel)}
      onClick={() => inBackground("Cancelling an upload", askToCancel(session, message))}
    >
      <Icon name="close" size={14} />
      {translateText("CANCEL_SENDING")}
    </button>
  );
}

/**
 * At most one remark shows. A missing file is told first, so an altered note whose file is gone
 * shows only that.
 */
function Remark({ message }: { message: MessageRecord }) {
  const missing = useMissingText();
  // Missing means that the message calls its media ready while the file isn't. The hook stands
  // first in the condition, because after `&&` it would be skipped in some renders, and React
  // needs the same hooks in the same order each time.
  const isMissing = !useMediaFileReady(message) && mediaStateOf(message) === "ready";
  if (isMissing) return <span className={styles.remark}>{translateText(missing)}</span>;
  if (!message.metaData.isVoiceAltered) return null;
  return (
    <span className={styles.remark}>
      <Icon name="VoiceAlteration" size={14} />
      {translateText("ALTERED_VOICE_NOTE")}
    </span>
  );
}

/**
 * The bubble's props go on to the frame as they are. The player gets the transfer marks through
 * `wrapButton`, so it needs to know nothing of uploads.
 */
export function VoiceMessage(props: BubbleProps) {
  const { message } = props;
  const upload = useUpload(message);
  return (
    <BubbleFrame {...props} className={styles.bubble}>
      <span className="unseen">{translateText("VOICE_MESSAGE")}</span>
      <VoicePlayer
        message={message}
        wrapButton={(button) => (
          <WithTransfer message={message} upload={upload}>
            {button}
          </WithTransfer>
        )}
      />
      {upload ? <CancelButton message={message} /> : <Remark message={message} />}
      <BubbleMeta message={message} />
    </BubbleFrame>
  );
}
