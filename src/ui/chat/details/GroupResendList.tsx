/*
 * Draws a page about one expired message: a preview on top, then the time limits for media and for
 * texts, then two buttons. It changes nothing itself. Each way out is reported through callBack as
 * "goBack", "discard" or "resend", and the opener acts on it.
 */
import type { ReactNode } from "react";
import { globalState } from "@/core/globalState";
import type { PropsOfModal } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { Bubble } from "../bubbles/frame/Bubble";
import { QuoteBody } from "../bubbles/quote/QuoteBody";
import { timeLimitText } from "../bubbles/resend/timeLimits";
import styles from "./GroupResendList.module.css";
import { MessagePreview } from "./MessagePreview";

/**
 * Goes to MessagePreview and to QuoteBody alike, so a message is cut at the same length whichever
 * of the two draws it.
 */
const PREVIEW_LINES = 8;

/**
 * One pair of the list below; the div around dt and dd is a grouping that HTML allows inside a dl.
 */
function Limit({ label, hours }: { label: TextKey; hours: number }) {
  return (
    <div>
      <dt>{translateText(label)}</dt>
      <dd>{timeLimitText(hours)}</dd>
    </div>
  );
}

function Preview({ message }: { message: MessageRecord }) {
  const inBubble = (content: ReactNode) => (
    <Bubble message={message} isFirstInRun showArrow>
      {content}
    </Bubble>
  );
  // Caught before MessagePreview, which would put its own general sentence in place of this one
  // for a video without its media.
  if (message.type === EMsgTypes.video && !message.isMediaAvailable) {
    return inBubble(<i>{translateText("GROUP_RESEND_MODAL_ONE")}</i>);
  }
  // MessagePreview calls innerView only for stickers, shared contacts and group links, and then
  // adds no bubble, so the quote brings its own. Other types are drawn by MessagePreview in a
  // bubble of its own; wrapping the whole in inBubble would give them two.
  return (
    <MessagePreview
      message={message}
      maxNoOfLines={PREVIEW_LINES}
      innerView={() => inBubble(<QuoteBody message={message} lines={PREVIEW_LINES} />)}
    />
  );
}

/** Explains why a message expired on its way. Its opener resends or discards. */
export function GroupResendList({ message, callBack }: PropsOfModal<"groupResendListModal">) {
  // callBack is optional: without it the page still shows, and its buttons do nothing.
  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("MESSAGE_INFO")}
        onBack={() => callBack?.("goBack")}
      />
      <ScrollArea tabIndex={0} className={styles.page}>
        <div className={styles.preview}>
          <Preview message={message} />
        </div>
        <section className={styles.panel}>
          <h2>{translateText("MESSAGE_DELIVERY_EXPIRED")}</h2>
          <div className={styles.explanation}>
            <p>{translateText("FILE_EXPIRE_MODAL_ONE")}</p>
            <dl>
              <Limit label="PHOTOS_VIDEOS_VOICE_DOCUMENTS" hours={globalState.imageExpiryTime} />
              <Limit label="TEXTS" hours={globalState.TextsExpiryTime} />
            </dl>
            <small>{translateText("FILE_EXPIRE_MODAL_SIX")}</small>
          </div>
          <div className={styles.buttons}>
            <AppButton variant="danger" compact onClick={() => callBack?.("discard")}>
              {translateText("DISCARD")}
            </AppButton>
            <AppButton compact onClick={() => callBack?.("resend")}>
              {translateText("RESEND")}
            </AppButton>
          </div>
          <small>{translateText("DISCARD_INFO")}</small>
        </section>
      </ScrollArea>
    </Screen>
  );
}
