/*
 * Draws what stands in a bubble whose content can't be shown. A file that is missing from a backup
 * gets a panel with its name or kind; otherwise there is one line with the reason. The caption
 * follows if there is one, and then the bubble's meta.
 */
import { isMediaMissingFromBackup } from "@/core/helpers/content";
import { askModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { BubbleMeta } from "../marks/BubbleMeta";
import { Caption, captionOf } from "../pictures/Caption";
import styles from "./resend.module.css";
import { expiryText } from "./timeLimits";

/**
 * Only files go by their own name, or by the general word when that is empty. What is neither a
 * file, a voice message nor a video is called a photo, an album included.
 */
function mediaLabelOf({ type, imageMetaData }: MessageRecord): string {
  if (type === EMsgTypes.file || type === EMsgTypes.vemmoMediaFile) {
    return imageMetaData.fileName || translateText("DOCUMENT");
  }
  if (type === EMsgTypes.voice) return translateText("VOICE_MESSAGE");
  return translateText(type === EMsgTypes.video ? "VIDEO" : "PHOTO");
}

/** In place of a file that a restore left behind. */
export function MediaNotRestoredComponent({ message }: { message: MessageRecord }) {
  return (
    <div data-testid="mediaNotRestored_View_1" className={styles.notRestored}>
      <Icon name="offline" size={22} />
      <div className="grow">
        <p className="one-line">{mediaLabelOf(message)}</p>
        <i>{translateText("MEDIA_NOT_RESTORED")}</i>
      </div>
    </div>
  );
}

/**
 * Nothing waits for the answer, since the page only informs.
 */
function explainLimits(): void {
  void askModal("fileExpireModal", "callBack", {});
}

/**
 * A failed decryption is asked about first: it has nothing to do with time limits, so it comes
 * without the expiry text and the button that explains them.
 */
function reasonOf(message: MessageRecord) {
  if (message.isDecryptionFailed) return translateText("WAITING_FOR_DELIVERY");
  return (
    <>
      {expiryText(message.type)}{" "}
      <button type="button" className={styles.learnMore} onClick={explainLimits}>
        {translateText("LEARN_MORE_WITH_DOTS")}
      </button>
    </>
  );
}

/** What a bubble holds in place of a content that can't be shown. A picture's words are here without it. */
export function MessageDeliveryFailedComponent({ message }: { message: MessageRecord }) {
  // It also decides where BubbleMeta goes: inside the caption's box, or by itself when there is no
  // caption, so that it is drawn exactly once.
  const caption = captionOf(message, false);
  return (
    <div className={styles.failed}>
      {isMediaMissingFromBackup(message) ? (
        <MediaNotRestoredComponent message={message} />
      ) : (
        <i>
          <Icon name="Time-01" size={14} className={styles.clock} />
          {reasonOf(message)}
        </i>
      )}
      {caption ? (
        <div dir="auto" className={styles.caption}>
          <Caption text={caption} />
          <BubbleMeta message={message} />
        </div>
      ) : (
        <BubbleMeta message={message} />
      )}
    </div>
  );
}
