/** What is written under photos in their preview comes into the chat's own field if the app is closed before they go. */
import { useEffect, useRef } from "react";
import { currentUserNumber } from "@/core/account";
import { isConcealing, mayShowChats } from "@/core/appLock";
import { prefs } from "@/core/prefs";

const SAVED_AFTER_MS = 400;

const previewed = new Set<string>();

/** While the preview is open, it has the words itself. */
export const isPreviewed = (chatId: string) => previewed.has(chatId);

function keep(chatId: string, words: string, message?: string): void {
  const kept = prefs.caption.of(chatId, currentUserNumber());
  if (!isConcealing() && (words || kept.isStored())) kept.set({ value: words, edits: message });
}

/**
 * Keeps the words while they are in a preview. Call the result with a message's `created` when that is about to have them:
 * if the app is closed before it has, they come back. Without a chat, nothing is kept.
 */
export function useKeptCaption(chatId: string | undefined, words: string) {
  const message = useRef<string>(undefined);
  useEffect(() => {
    if (!chatId) return;
    const account = currentUserNumber();
    previewed.add(chatId);
    return () => {
      previewed.delete(chatId);
      // A step back closes the preview as well. Only what a lock or a decoy has closed wasn't given up.
      const isGivenUp = account === currentUserNumber() && mayShowChats() && !isConcealing();
      if (isGivenUp) prefs.caption.of(chatId, account).remove();
    };
  }, [chatId]);
  useEffect(() => {
    if (!chatId) return;
    const timer = setTimeout(() => keep(chatId, words, message.current), SAVED_AFTER_MS);
    return () => clearTimeout(timer);
  }, [chatId, words]);
  return (created: string) => {
    message.current = created;
    if (chatId) keep(chatId, words, created);
  };
}
