import { useState } from "react";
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

export function useThemeDraft(chatId: string) {
  const [held, setHeld] = useState<Held>(() => begin(looksOf(chatId), chatId));

  return {
    draft: held.draft,
    change(to: (draft: ThemeDraft, stored: ChatLooks) => ThemeDraft): void {
      setHeld((last) => ({ ...last, draft: to(last.draft, last.stored) }));
    },
    cancel: () => setHeld((last) => begin(last.stored, chatId)),
    /** The theme stays as chosen: it is in force only after a restart. */
    onSaved: (stored: ChatLooks) =>
      setHeld((last) => ({ stored, draft: { ...last.draft, isChanged: false } })),
    onPhotoRemoved(fileName: string): void {
      const without = <Looks extends ChatLooks>(looks: Looks): Looks =>
        looks.wallpaper?.fileName === fileName ? { ...looks, wallpaper: null } : looks;
      setHeld((last) => ({ stored: without(last.stored), draft: without(last.draft) }));
    },
  };
}
