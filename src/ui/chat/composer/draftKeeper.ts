import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { createStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { keepIfSame } from "../session/keepIfSame";
import {
  type Composition,
  compositionFrom,
  compositionOf,
  hasText,
  NOTHING_WRITTEN,
  withText,
  withUnsent,
} from "./composition";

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
  const stored = () => prefs[kind].of(chatId, account);
  let unsaved: Composition | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hasNews = false;

  function save(): void {
    clearTimeout(timer);
    timer = undefined;
    if (unsaved && mayKeepWords(account)) {
      if (hasText(unsaved)) stored().set(unsaved);
      else inBackground("Emptying a draft", stored().save(NOTHING_WRITTEN));
      hasNews = true;
    }
    unsaved = undefined;
  }

  return {
    read(): Composition {
      if (isConcealing()) return NOTHING_WRITTEN;
      return unsaved ?? compositionFrom(stored().get());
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

type Draft = ReturnType<typeof createDraft>;

function createDraft(chatId: string, account: string) {
  const keeper = createDraftKeeper(chatId, account);
  const words = createStore(NOTHING_WRITTEN);

  /** An erasure may have taken the stored words. */
  function refresh(): void {
    words.set(keepIfSame(words.get(), keeper.read()));
  }

  function write(written: Composition): void {
    keeper.keep(written);
    words.set(written);
  }

  function change(step: (written: Composition) => Composition): void {
    if (mayKeepWords(account)) refresh();
    write(step(words.get()));
  }

  return {
    get: words.get,
    subscribe: words.subscribe,
    refresh,
    write,
    change,
    /** Puts words that could not be sent in front of what was written since. */
    giveBack: (unsent: Composition) => change((written) => withUnsent(written, unsent)),
    save: keeper.save,
    publish: keeper.publish,
  };
}

const drafts = new Map<string, Draft>();

/**
 * The one owner of a chat's unsent words. The chat's field shows what stands here, so whatever comes back while the chat is
 * open joins what is typed there.
 */
export function draftOf(chatId: string, account: string): Draft {
  // What is written behind a decoy goes with its field.
  if (isConcealing()) return createDraft(chatId, account);
  const key = `${chatId}/${account}`;
  const draft = drafts.get(key) ?? createDraft(chatId, account);
  drafts.set(key, draft);
  draft.refresh();
  return draft;
}

/** Keeps what is written elsewhere at the end of the chat's own field, in which somebody may write as well. */
export function createSideDraft(chatId: string) {
  const account = currentUserNumber();
  let draft: Draft | undefined;
  let added = "";
  return {
    /** An empty text takes back what was added. */
    keep(text: string): void {
      if (!text && !draft) return;
      draft ??= draftOf(chatId, account);
      draft.change((written) => {
        const { value } = written;
        const others = value.endsWith(added) ? value.slice(0, value.length - added.length) : value;
        added = text && others ? `\n${text}` : text;
        return withText(written, others + added, others.length + added.length);
      });
    },
    publish: () => draft?.publish(),
  };
}

export function addToDraft(chatId: string, text: string): void {
  const draft = draftOf(chatId, currentUserNumber());
  draft.giveBack(compositionOf([text]));
  draft.publish();
}
