/** What is written under photos in their preview comes into the chat's own field if the app is closed before they go. */
import { useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { NOTHING_WRITTEN } from "./composition";
import { createDraftKeeper } from "./draftKeeper";

const previewed = new Set<string>();

/** While the preview is open, it has the words itself. */
export const isPreviewed = (chatId: string) => previewed.has(chatId);

/** Gives what to call once the words were sent or given up. Without a chat, nothing is kept. */
export function useKeptCaption(chatId: string | undefined, words: string): () => void {
  const [kept] = useState(
    () => chatId && createDraftKeeper(chatId, currentUserNumber(), "caption"),
  );
  useEffect(() => {
    if (!chatId) return;
    previewed.add(chatId);
    return () => void previewed.delete(chatId);
  }, [chatId]);
  useEffect(() => {
    if (kept) kept.keep({ ...NOTHING_WRITTEN, value: words });
  }, [kept, words]);
  return function forget() {
    if (!kept) return;
    kept.keep(NOTHING_WRITTEN);
    kept.save();
  };
}
