import type { ReactNode } from "react";
import { logFailure } from "@/core/debugLog";
import type { StickerFile } from "@/messaging/stickers/files";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import { EStickerExtension } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { Animation } from "./Animation";
import { isAnimated } from "./player";
import styles from "./stickers.module.css";
import { useSticker } from "./useSticker";

interface DrawingProps {
  content: Blob;
  onBroken(error: unknown): void;
}

/** Never as markup: a vector picture may hold scripts, which an `img` doesn't run. */
function Picture({ content, onBroken }: DrawingProps) {
  const address = useBlobAddress(content);
  const refuse = () => onBroken(new ExpectedError("The picture can't be drawn"));
  return (
    address && (
      <img src={address} alt="" draggable={false} className={styles.drawing} onError={refuse} />
    )
  );
}

interface StickerProps {
  file: StickerFile;
  /** In place of a file that can't be had. */
  fallback?(retry: () => void): ReactNode;
}

/** Draws a sticker or a pack's icon as large as its parent. The first view of a file fetches it. */
export function StickerComponent({ file, fallback }: StickerProps) {
  const { content, hasFailed, giveUp, retry } = useSticker(file);
  if (hasFailed) return fallback?.(retry);
  if (!content) {
    return (
      <span className={styles.late}>
        <ActivityIndicator size={20} />
      </span>
    );
  }

  function refuse(error: unknown): void {
    logFailure("Drawing a sticker", error);
    giveUp();
  }
  return isAnimated(file.ending) ? (
    <Animation
      content={content}
      isEndless={file.ending === EStickerExtension.LOTTIE}
      onBroken={refuse}
    />
  ) : (
    <Picture content={content} onBroken={refuse} />
  );
}
