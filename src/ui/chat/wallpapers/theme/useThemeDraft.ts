import { useEffect, useState } from "react";
import { createReplyGuard } from "@/core/async/lateReplies";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefService } from "@/core/prefs";
import { type ChatLooks, looksOf } from "@/services/wallpapers/choice";
import { draftOf, type ThemeDraft } from "./draft";

interface Held {
  /** As stored; what "Cancel" goes back to. */
  stored: ChatLooks;
  draft: ThemeDraft;
}

/** For all chats with the chosen theme, which may still wait for its restart. */
function begin(stored: ChatLooks, chatId: string): Held {
  const theme = chatId ? globalState.theme : prefService.getColorScheme();
  return { stored, draft: draftOf(stored, theme) };
}

/** `draft` is missing until the stored looks are read. */
export function useThemeDraft(chatId: string) {
  const [held, setHeld] = useState<Held>();
  const [guard] = useState(createReplyGuard);

  useEffect(() => {
    const isWanted = guard.begin();
    const reading = looksOf(chatId).then((looks) => isWanted() && setHeld(begin(looks, chatId)));
    inBackground("Reading a chat theme", reading);
    return guard.cancel;
  }, [chatId, guard]);

  return {
    draft: held?.draft,
    change(to: (draft: ThemeDraft, stored: ChatLooks) => ThemeDraft): void {
      setHeld((last) => last && { ...last, draft: to(last.draft, last.stored) });
    },
    cancel: () => setHeld((last) => last && begin(last.stored, chatId)),
    /** The theme stays as chosen: it is in force only after a restart. */
    onSaved: (stored: ChatLooks) =>
      setHeld((last) => last && { stored, draft: { ...last.draft, isChanged: false } }),
    onPhotoRemoved(fileName: string): void {
      const without = <Looks extends ChatLooks>(looks: Looks): Looks =>
        looks.wallpaper?.fileName === fileName ? { ...looks, wallpaper: null } : looks;
      setHeld((last) => last && { stored: without(last.stored), draft: without(last.draft) });
    },
  };
}
