import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { type Composition, compositionFrom, hasText, NOTHING_WRITTEN } from "./composition";

/** A page can be closed without a last word, so a draft is saved while it is typed. */
const SAVE_WITHIN_MS = 400;

/** A decoy shows and stores none of an account's words. */
export const mayKeepWords = (account: string) => !isConcealing() && account === currentUserNumber();

/**
 * The stored draft of one chat, its edit, or a caption. Only a change is ever written, so a composer that merely closes
 * can't bring back the draft of a chat that has been erased.
 */
export function createDraftKeeper(
  chatId: string,
  account: string,
  kind: "draft" | "edit" | "caption" = "draft",
) {
  const stored = prefs[kind].of(chatId, account);
  let unsaved: Composition | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hasNews = false;

  function save(): void {
    clearTimeout(timer);
    timer = undefined;
    if (unsaved && mayKeepWords(account)) {
      if (hasText(unsaved)) stored.set(unsaved);
      else inBackground("Emptying a draft", stored.save(NOTHING_WRITTEN));
      hasNews = true;
    }
    unsaved = undefined;
  }

  return {
    read(): Composition {
      if (isConcealing()) return NOTHING_WRITTEN;
      return unsaved ?? compositionFrom(stored.get());
    },
    keep(draft: Composition): void {
      unsaved = draft;
      timer ??= setTimeout(save, SAVE_WITHIN_MS);
    },
    save,
    /** Tells the chat list, which is out of sight while the person types. */
    publish(): void {
      save();
      if (hasNews) dbService.noteChatChange({ account, chatId, part: "preview" });
      hasNews = false;
    },
  };
}

/** Keeps what is written elsewhere in the chat's own field, after what may wait there already. */
export function createSideDraft(chatId: string) {
  const draft = createDraftKeeper(chatId, currentUserNumber());
  let before: Composition | undefined;
  return {
    /** An empty text leaves the field as it was. */
    keep(text: string): void {
      if (!text && !before) return;
      before ??= draft.read();
      draft.keep({ ...before, value: [before.value, text].filter(Boolean).join("\n") });
    },
    publish: draft.publish,
  };
}

export function addToDraft(chatId: string, text: string): void {
  const draft = createSideDraft(chatId);
  draft.keep(text);
  draft.publish();
}
