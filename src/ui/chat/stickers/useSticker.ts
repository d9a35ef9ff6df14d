/*
 * Opens a sticker's file for a view and tells whether it is still coming, ready or failed. A new
 * url or a raised `attempt` runs the effect again. After a failure without a connection the next
 * attempt comes by itself; otherwise it waits for `retry`.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { logFailure } from "@/core/debugLog";
import { isSocketConnected, untilConnected } from "@/core/state/socket";
import { openSticker, type StickerFile } from "@/messaging/stickers/files";
import { isAnimated, loadPlayer } from "./player";

interface Opened {
  url: string;
  /** None when the file can't be had or drawn. */
  content?: Blob;
}

export function useSticker(file: StickerFile) {
  const { url } = file;
  const [opened, setOpened] = useState<Opened>();
  const [attempt, setAttempt] = useState(0);
  const open = useEffectEvent(async () => {
    // A sticker that moves can't be drawn before its player is here too.
    const player = isAnimated(file.ending) ? loadPlayer() : undefined;
    const [content] = await Promise.all([openSticker(file), player]);
    return content;
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt opens the file again
  useEffect(() => {
    const leaving = new AbortController();
    const { signal } = leaving;
    open().then(
      (content) => signal.aborted || setOpened({ url, content }),
      async (error: unknown) => {
        logFailure("Opening a sticker", error);
        if (signal.aborted) return;
        setOpened({ url });
        // With a connection, another attempt isn't made unasked, or a file that can't be had would
        // be opened over and over.
        if (isSocketConnected()) return;
        await untilConnected(signal);
        if (!signal.aborted) setAttempt((count) => count + 1);
      },
    );
    // Also passed to the wait for a connection, so a view that has gone starts no further attempt.
    return () => leaving.abort();
  }, [url, attempt]);

  // A result counts only for the url it was opened for, so after a change of file the old picture
  // is gone in the same render, before the effect runs.
  const isSettled = opened?.url === url;
  return {
    content: isSettled ? opened.content : undefined,
    hasFailed: isSettled && !opened.content,
    giveUp: () => setOpened({ url }),
    retry(): void {
      // Brings back the waiting state. The attempt after a new connection doesn't do this, so
      // there the failure stays on show until the file is open.
      setOpened(undefined);
      setAttempt(attempt + 1);
    },
  };
}
