import { useMemo } from "react";
import { translateText } from "@/core/texts";
import { stickerIn } from "@/messaging/stickers/content";
import { sentFile } from "@/messaging/stickers/files";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import { StickerComponent } from "./StickerComponent";
import styles from "./stickers.module.css";

interface InnerProps {
  message: MessageRecord;
  /** Says what is wrong and tries again, where there is room for that. */
  canRetry?: boolean;
}

/** The sticker of a message, as large as its parent. */
export function StickerMessageInnerComponent({ message, canRetry = false }: InnerProps) {
  const { content } = message;
  const sticker = useMemo(() => stickerIn({ content }), [content]);
  if (!sticker) return null;

  return (
    <StickerComponent
      file={sentFile(sticker)}
      fallback={(retry) =>
        canRetry ? (
          <button type="button" className={styles.missing} onClick={retry}>
            <Icon name="offline" size={22} />
            {translateText("STICKER_NOT_LOADED")}
            <b>{translateText("TRY_AGAIN")}</b>
          </button>
        ) : (
          <Icon name="ChatStickersMsg" />
        )
      }
    />
  );
}
