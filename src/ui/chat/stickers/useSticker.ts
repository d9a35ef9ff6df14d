import { useEffect, useEffectEvent, useState } from "react";
import { logFailure } from "@/core/debugLog";
import { openSticker, type StickerFile } from "@/messaging/stickers/files";

interface Opened {
  url: string;
  /** None when the file can't be had or drawn. */
  content?: Blob;
}

export function useSticker(file: StickerFile) {
  const { url } = file;
  const [opened, setOpened] = useState<Opened>();
  const [attempt, setAttempt] = useState(0);
  const open = useEffectEvent(() => openSticker(file));

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt opens the file again
  useEffect(() => {
    let isCurrent = true;
    open().then(
      (content) => isCurrent && setOpened({ url, content }),
      (error: unknown) => {
        logFailure("Opening a sticker", error);
        if (isCurrent) setOpened({ url });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [url, attempt]);

  const isSettled = opened?.url === url;
  return {
    content: isSettled ? opened.content : undefined,
    hasFailed: isSettled && !opened.content,
    giveUp: () => setOpened({ url }),
    retry(): void {
      setOpened(undefined);
      setAttempt(attempt + 1);
    },
  };
}
