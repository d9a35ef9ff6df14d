/** What is written under photos in their preview comes into the chat's own field if the app is closed before they go. */
import { useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { mayShowChats } from "@/core/appLock";
import { createSentText } from "@/core/chats/sentTexts";

const SAVED_AFTER_MS = 400;

/**
 * Keeps the words while they are in a preview. Call the result with a message's `created` when that is about to have them:
 * if the app is closed before it has, they come back. Without a chat, nothing is kept.
 */
export function useKeptCaption(chatId: string | undefined, words: string) {
  const [kept] = useState(() => chatId && createSentText(chatId, currentUserNumber()));
  useEffect(() => {
    if (!kept) return;
    // A step back closes the preview as well. Only what a lock or a decoy has closed wasn't given up.
    return () => (mayShowChats() ? kept.letGo() : kept.leave());
  }, [kept]);
  useEffect(() => {
    if (!kept) return;
    const timer = setTimeout(() => kept.keep({ value: words }), SAVED_AFTER_MS);
    return () => clearTimeout(timer);
  }, [kept, words]);
  return (created: string) => {
    if (kept) kept.noteMessage(created);
  };
}
