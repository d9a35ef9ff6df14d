/**
 * A text leaves its field at once, and its message may take a while to be stored. So may the words under photos, which
 * stand in a preview meanwhile. Until a message has them they are kept here: if the app is closed first, they come back.
 */
import { numberFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { currentUserNumber } from "../account";
import { isConcealing } from "../appLock";
import { trim } from "../helpers/text";
import { prefs } from "../prefs";
import { getUniqueMessageTime } from "../time/clock";

/** With whatever else the field knows of them. */
interface Words {
  value: string;
}

/** While this page has them in hand, nothing of them has to come back. */
const underway = new Set<string>();

/** A decoy shows and stores none of an account's words. */
export const mayKeepWords = (account: string) => !isConcealing() && account === currentUserNumber();

function textsOf(chatId: string, account: string) {
  const stored = prefs.sentTexts.of(chatId, account);
  const read = () => (stored.isStored() ? recordFrom(stored.get().texts) : {});
  function change(id: string, text?: object): void {
    const texts = { ...read(), [id]: text };
    if (Object.values(texts).some(Boolean)) stored.set({ texts });
    else stored.remove();
  }
  return {
    read: () => (mayKeepWords(account) ? read() : {}),
    /** Without a text, nothing is left under that id. */
    keep(id: string, text?: object): void {
      if (mayKeepWords(account)) change(id, text);
    },
    /** Also behind a decoy, where the message is stored all the same. An erasure may have taken the text. */
    noteMessage(id: string, created: string): void {
      const text = read()[id];
      if (text) change(id, { ...recordFrom(text), edits: created });
    },
  };
}

export function createSentText(chatId: string, account: string) {
  const id = crypto.randomUUID();
  const texts = textsOf(chatId, account);
  let message: string | undefined;
  return {
    keep(text: Words): void {
      underway.add(id);
      const kept = { ...text, edits: message, keptAt: getUniqueMessageTime() };
      texts.keep(id, trim(text.value) ? kept : undefined);
    },
    /** Right before the message is stored. */
    noteMessage(created: string): void {
      message = created;
      texts.noteMessage(id, created);
    },
    /** Nobody has it in hand any more: it comes back, unless its message is there. */
    leave(): void {
      underway.delete(id);
    },
    /** The message has it, or the field again. Behind a decoy it is only left. */
    letGo(): void {
      underway.delete(id);
      texts.keep(id);
    },
  };
}

function takeOverCaption(chatId: string, account: string): void {
  const caption = prefs.caption.of(chatId, account);
  if (!caption.isStored() || !mayKeepWords(account)) return;
  if (caption.get().value) textsOf(chatId, account).keep("caption", caption.get());
  caption.remove();
}

/** What was left, in the order of sending. A text that knows its message has its `created` under `edits`. */
export function leftTexts(chatId: string, account: string) {
  takeOverCaption(chatId, account);
  const texts = textsOf(chatId, account);
  return Object.entries(texts.read())
    .filter(([id]) => !underway.has(id))
    .map(([id, text]) => ({
      text: recordFrom(text),
      /** Every message that was written before has an earlier `created`. None if the release before kept it. */
      keptAt: numberFrom(recordFrom(text).keptAt),
      /** False if it has gone since: an erasure has taken it, or the chat was opened twice. */
      take(): boolean {
        const isLeft = Boolean(texts.read()[id]);
        texts.keep(id);
        return isLeft;
      },
    }));
}
