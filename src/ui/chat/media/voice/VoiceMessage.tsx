import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { mediaStateOf } from "@/messaging/media";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import { BubbleFrame } from "../../bubbles/frame/BubbleFrame";
import type { BubbleProps } from "../../bubbles/frame/bubbleProps";
import { BubbleMeta } from "../../bubbles/marks/BubbleMeta";
import { ProgressRing } from "../transfer/ProgressRing";
import { TransferDisc } from "../transfer/TransferDisc";
import { useMediaFileReady } from "../transfer/useMediaFileReady";
import { useMissingText } from "../transfer/useMissingText";
import { useUpload } from "../transfer/useUpload";
import styles from "./player.module.css";
import { VoicePlayer } from "./VoicePlayer";

/** An own note can be played while it goes up, so that ring lies around the button. */
function WithTransfer({ message, children }: { message: MessageRecord; children: ReactNode }) {
  const upload = useUpload(message);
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

function Remark({ message }: { message: MessageRecord }) {
  const missing = useMissingText();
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

export function VoiceMessage(props: BubbleProps) {
  const { message } = props;
  return (
    <BubbleFrame {...props} className={styles.bubble}>
      <span className="unseen">{translateText("VOICE_MESSAGE")}</span>
      <VoicePlayer
        message={message}
        wrapButton={(button) => <WithTransfer message={message}>{button}</WithTransfer>}
      />
      <Remark message={message} />
      <BubbleMeta message={message} />
    </BubbleFrame>
  );
}
