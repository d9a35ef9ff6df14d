/** What is written under photos in their preview comes into the chat's own field if the app is closed before they go. */
import { useEffect, useRef } from "react";
import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { prefs } from "@/core/prefs";

const SAVED_AFTER_MS = 400;

const previewed = new Set<string>();

/** While the preview is open, it has the words itself. */
export const isPreviewed = (chatId: string) => previewed.has(chatId);

/** Gives what to call once the words were sent or given up. Without a chat, nothing is kept. */
export function useKeptCaption(chatId: string | undefined, words: string): () => void {
  // The preview still shows while it closes.
  const isOver = useRef(false);
  useEffect(() => {
    if (!chatId) return;
    previewed.add(chatId);
    return () => void previewed.delete(chatId);
  }, [chatId]);
  useEffect(() => {
    if (!chatId) return;
    const kept = prefs.caption.of(chatId, currentUserNumber());
    function save(): void {
      if (isOver.current || isConcealing() || !(words || kept.isStored())) return;
      kept.set({ value: words });
    }
    const timer = setTimeout(save, SAVED_AFTER_MS);
    return () => clearTimeout(timer);
  }, [chatId, words]);
  return function forget() {
    isOver.current = true;
    if (chatId) prefs.caption.of(chatId, currentUserNumber()).remove();
  };
}
