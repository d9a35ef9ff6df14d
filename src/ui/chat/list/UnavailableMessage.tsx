import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { BubbleFrame } from "../bubbles/frame/BubbleFrame";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { BubbleMeta } from "../bubbles/marks/BubbleMeta";
import { QuoteBody } from "../bubbles/quote/QuoteBody";
import { isReceivedViewOnce } from "../bubbles/quote/quoteRules";
import { boxOf } from "../media/pictures/box";
import { CancelUpload } from "../media/transfer/CancelUpload";
import { ProgressRing } from "../media/transfer/ProgressRing";
import { useUpload } from "../media/transfer/useUpload";
import styles from "./list.module.css";

function standIn(draw: (message: MessageRecord) => ReactNode) {
  return (props: BubbleProps) => (
    <BubbleFrame {...props} isStandIn>
      {draw(props.message)}
      <BubbleMeta message={props.message} />
    </BubbleFrame>
  );
}

/** An own file may be called off at once, also while the line is too slow for its bubble. */
function Coming({ message }: { message: MessageRecord }) {
  const upload = useUpload(message);
  const isPicture = hasTrait(message.type, "inGallery") && !isReceivedViewOnce(message);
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

/** Stands in for a message whose bubble is on its way. Seeing it starts no countdown. */
export const LoadingMessage = standIn((message) => <Coming message={message} />);

/** Stands in for a message whose bubble couldn't be loaded, as without a line. */
export const UnavailableMessage = standIn(() => (
  <em>{translateText("MESSAGE_KIND_UNAVAILABLE")}</em>
));
