/**
 * A text leaves the field at once, and its message may take a while to be stored. Until then it is kept here: if the app
 * is closed first, it comes back.
 */
import { prefs } from "@/core/prefs";
import { recordFrom } from "@/wire/json";
import { type Composition, compositionFrom } from "./composition";
import { mayKeepWords } from "./draftKeeper";

/** While this page lives, nothing of them has to come back. */
const underway = new Set<string>();

function textsOf(chatId: string, account: string) {
  const stored = prefs.sentTexts.of(chatId, account);
  const read = () => recordFrom(stored.get().texts);
  function change(id: string, text?: Composition): void {
    const texts = { ...read(), [id]: text };
    if (Object.values(texts).some(Boolean)) stored.set({ texts });
    else stored.remove();
  }
  return {
    read: () => (mayKeepWords(account) ? read() : {}),
    /** Without a text, nothing is left under that id. */
    keep(id: string, text?: Composition): void {
      if (mayKeepWords(account)) change(id, text);
    },
    /** Also behind a decoy, where the message is stored all the same. An erasure may have taken the text. */
    noteMessage(id: string, text: Composition, created: string): void {
      if (read()[id]) change(id, { ...text, edits: created });
    },
  };
}

export function keepSentText(chatId: string, account: string, text: Composition) {
  const id = crypto.randomUUID();
  const texts = textsOf(chatId, account);
  underway.add(id);
  texts.keep(id, text);
  return {
    /** Right before the message is stored. */
    noteMessage: (created: string): void => texts.noteMessage(id, text, created),
    /** The message has it, or the field again. */
    letGo(): void {
      underway.delete(id);
      texts.keep(id);
    },
  };
}

/** What an earlier page has left, in the order of sending. A text that knows its message has its `created`. */
export function leftTexts(chatId: string, account: string) {
  const texts = textsOf(chatId, account);
  return Object.entries(texts.read())
    .filter(([id]) => !underway.has(id))
    .map(([id, text]) => ({
      text: compositionFrom(text),
      /** False if it has gone since: an erasure has taken it, or the chat was opened twice. */
      take(): boolean {
        const isLeft = Boolean(texts.read()[id]);
        texts.keep(id);
        return isLeft;
      },
    }));
}
