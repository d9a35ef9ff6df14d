import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { BubbleFrame } from "../bubbles/frame/BubbleFrame";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { BubbleMeta } from "../bubbles/marks/BubbleMeta";
import { captionOf } from "../bubbles/pictures/Caption";
import { QuoteBody } from "../bubbles/quote/QuoteBody";
import { isReceivedViewOnce } from "../bubbles/quote/quoteRules";
import { boxOf } from "../media/pictures/box";
import { CancelUpload } from "../media/transfer/CancelUpload";
import { ProgressRing } from "../media/transfer/ProgressRing";
import { useUpload } from "../media/transfer/useUpload";
import player from "../media/voice/player.module.css";
import styles from "./list.module.css";

interface ComingProps {
  message: MessageRecord;
  isPicture: boolean;
}

/** An own file may be called off at once, also while the line is too slow for its bubble. */
function Coming({ message, isPicture }: ComingProps) {
  const upload = useUpload(message);
  return (
    <div className={styles.coming} style={isPicture ? { ...boxOf(message) } : undefined}>
      {upload ? (
        <ProgressRing percent={upload.percent} label={translateText(upload.status)}>
          <CancelUpload message={message} />
        </ProgressRing>
      ) : (
        <ActivityIndicator />
      )}
      {!isPicture && <QuoteBody message={message} lines={1} />}
    </div>
  );
}

/** As wide as a document's bubble and a voice note's will be. */
function CardOnItsWay(props: BubbleProps) {
  const { message } = props;
  const isVoiceNote = message.type === EMsgTypes.voice;
  return (
    <BubbleFrame
      {...props}
      isStandIn
      look={isVoiceNote ? undefined : "card"}
      className={isVoiceNote ? player.bubble : undefined}
    >
      <div className={classNames(styles.card, !isVoiceNote && styles.document)}>
        <Coming message={message} isPicture={false} />
        <BubbleMeta message={message} />
      </div>
    </BubbleFrame>
  );
}

/** Stands in for a message whose bubble is on its way. Seeing it starts no countdown. */
export function LoadingMessage(props: BubbleProps) {
  const { message } = props;
  if (!hasTrait(message.type, "inGallery")) return <CardOnItsWay {...props} />;
  const isPicture = !isReceivedViewOnce(message);
  // As large as the bubble will be, which has the time in the picture, or beside a caption.
  const isBare = isPicture && captionOf(message, true) === "";
  return (
    <BubbleFrame {...props} isStandIn look={isBare ? "picture" : undefined}>
      <Coming message={message} isPicture={isPicture} />
      <span className={isBare ? styles.stamp : undefined}>
        <BubbleMeta message={message} isBackgroundApplied={isBare} />
      </span>
    </BubbleFrame>
  );
}

/** Stands in for a message whose bubble couldn't be loaded, as without a line. */
export function UnavailableMessage(props: BubbleProps) {
  return (
    <BubbleFrame {...props} isStandIn>
      <em>{translateText("MESSAGE_KIND_UNAVAILABLE")}</em>
      <BubbleMeta message={props.message} />
    </BubbleFrame>
  );
}
