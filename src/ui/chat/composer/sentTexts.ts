/**
 * A text leaves the field at once, and its message may take a while to be stored. Until then it is kept where captions
 * are: if the app is closed first, it comes back.
 */
import { type Composition, NOTHING_WRITTEN, withUnsent } from "./composition";
import { createDraftKeeper } from "./draftKeeper";

/** Of each chat, in the order of sending. A text that knows its message has its `created`. */
const underway = new Map<string, readonly Composition[]>();

/** While this page lives, nothing of them has to come back. */
export const isSending = (chatId: string) => underway.has(chatId);

export function keepSentText(chatId: string, account: string, sent: Composition) {
  const kept = createDraftKeeper(chatId, account, "caption");
  const text = { ...sent };

  function keep(texts: readonly Composition[]): void {
    if (texts.length > 0) underway.set(chatId, texts);
    else underway.delete(chatId);
    kept.keep(texts.reduceRight((later, one) => withUnsent(later, one), NOTHING_WRITTEN));
    kept.save();
  }

  const all = () => underway.get(chatId) ?? [];
  keep([...all(), text]);
  return {
    /** Right before the message is stored. */
    noteMessage(created: string): void {
      text.edits = created;
      keep(all());
    },
    /** The message has it, or the field again. */
    letGo: () => keep(all().filter((other) => other !== text)),
  };
}
