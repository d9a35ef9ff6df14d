/*
 * Draws a sticker in a bubble without a ground, with the time and marks beneath it. The inner
 * component gets the whole message and does the drawing; the sticker looked up here serves only
 * for its name in words.
 */
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { stickerIn } from "@/messaging/stickers/content";
import { px } from "@/ui/kit/classNames";
import { nameOfSticker } from "../stickers/names";
import { StickerMessageInnerComponent } from "../stickers/StickerMessageInnerComponent";
import styles from "../stickers/stickers.module.css";
import { BubbleFrame } from "./frame/BubbleFrame";
import type { BubbleProps } from "./frame/bubbleProps";
import { BubbleMeta } from "./marks/BubbleMeta";

export function StickerMessage(props: BubbleProps) {
  const { message } = props;
  // The place has this size whether or not a sticker is found, so the row's height doesn't hang on
  // the picture.
  const { width, height } = globalState.stickerSize;
  const sticker = stickerIn(message);
  return (
    <BubbleFrame {...props} look="bare" className={styles.bubble}>
      <div className={styles.timed}>
        <div className={styles.place} style={{ width: px(width), height: px(height) }}>
          {sticker && (
            <span className="unseen">{translateText("STICKER_NAMED", nameOfSticker(sticker))}</span>
          )}
          <StickerMessageInnerComponent message={message} canRetry />
        </div>
        <BubbleMeta message={message} isBackgroundApplied />
      </div>
    </BubbleFrame>
  );
}
