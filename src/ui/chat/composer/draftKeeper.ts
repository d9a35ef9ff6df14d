import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { createSentText, mayKeepWords } from "@/core/chats/sentTexts";
import { createStore } from "@/core/createStore";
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

/**
 * The stored draft of one chat, or its edit. Only a change is ever written, so a composer that merely closes
 * can't bring back the draft of a chat that has been erased.
 */
export function createDraftKeeper(
  chatId: string,
  account: string,
  kind: "draft" | "edit" = "draft",
) {
  const stored = () => prefs[kind].of(chatId, account);
  let unsaved: Composition | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hasNews = false;

  /** The same words are as old as they were, or a change of what they answer would have them outlive an erasure. */
  function dated(written: Composition): object {
    const { value, changedAt } = stored().get();
    return value === written.value ? { ...written, changedAt } : written;
  }

  function save(): void {
    clearTimeout(timer);
    timer = undefined;
    if (unsaved && mayKeepWords(account)) {
      if (hasText(unsaved)) stored().set(dated(unsaved));
      else if (stored().isStored()) stored().remove();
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
    /**
     * On a full disk the removed draft is still stored, and would come back beside its message. While another text is on
     * its way, that draft may be the only stored copy of it, so it stays.
     */
    forgetSent(): void {
      const others = prefs.sentTexts.of(chatId, account);
      if (!stored().isStored() && !others.isStored()) stored().erase();
    },
    /** Tells the chat list, which is out of sight while the person types. */
    publish(): void {
      save();
      if (hasNews) dbService.noteChatChange({ account, chatId, part: "preview" });
      hasNews = false;
    },
  };
}

type Draft = ReturnType<typeof createDraft>;

/** Stores the message, and right before says its `created`. False if the words are still to be sent. */
type Store = (noteMessage: (created: string) => void) => Promise<boolean>;

function createDraft(chatId: string, account: string) {
  const keeper = createDraftKeeper(chatId, account);
  const words = createStore(NOTHING_WRITTEN);
  /** Texts that couldn't be sent and came back one after the other, since one last left the field. */
  let returned = "";

  /** An erasure may have taken the stored words. What is answered without a word yet is nowhere stored. */
  function refresh(): void {
    const [held, stored] = [words.get(), keeper.read()];
    if (hasText(held) || hasText(stored)) words.set(keepIfSame(held, stored));
  }

  function write(written: Composition): void {
    keeper.keep(written);
    words.set(written);
  }

  function change(step: (written: Composition) => Composition): void {
    if (mayKeepWords(account)) refresh();
    write(step(words.get()));
  }

  /** Puts words that could not be sent in front of what was written since. The chat may be closed by now. */
  function giveBack(unsent: Composition, earlier = ""): void {
    change((written) => withUnsent(written, unsent, earlier));
    keeper.publish();
  }

  function giveBackInOrder(unsent: Composition): void {
    giveBack(unsent, returned);
    const both = `${returned}\n${unsent.value}`;
    returned = words.get().value.startsWith(both) ? both : unsent.value;
  }

  return {
    get: words.get,
    subscribe: words.subscribe,
    refresh,
    write,
    change,
    /** Stored at once: later, the words may have been erased together with what they answer. */
    answer(created: string | undefined): void {
      change((written) => ({ ...written, answers: created }));
      keeper.save();
    },
    giveBack,
    /** For words that have just left their field, which is free for the next ones. */
    async send(sent: Composition, store: Store): Promise<void> {
      returned = "";
      const kept = createSentText(chatId, account);
      kept.keep(sent);
      // In one write with what is kept, or a kill would leave the words in both.
      keeper.save();
      let isStored = false;
      try {
        isStored = await store(kept.noteMessage);
      } finally {
        if (!isStored) giveBackInOrder(sent);
        kept.letGo();
        if (isStored) keeper.forgetSent();
      }
    },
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

  /** An empty text takes back what was added. */
  function keep(text: string): void {
    if (!text && !draft) return;
    draft ??= draftOf(chatId, account);
    draft.change((written) => {
      const { value } = written;
      const others = value.endsWith(added) ? value.slice(0, value.length - added.length) : value;
      added = text && others ? `\n${text}` : text;
      return withText(written, others + added, others.length + added.length);
    });
  }

  return {
    keep,
    publish: () => draft?.publish(),
    send(text: string, store: Store): Promise<void> {
      keep("");
      draft ??= draftOf(chatId, account);
      return draft.send(compositionOf([text]), store);
    },
  };
}
