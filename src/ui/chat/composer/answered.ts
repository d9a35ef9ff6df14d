import { inBackground } from "@/core/debugLog";
import { allOf } from "@/core/events";
import { dbService } from "@/db";
import { hasWords } from "../session/reload";
import type { ChatState } from "../session/state";
import type { ChatSession } from "../session/types";
import { hasText } from "./composition";
import { draftOf } from "./draftKeeper";

/**
 * The message that a half-written text answers belongs to the draft: it comes back above the field with the words, also
 * after an edit. The result ends that.
 */
export function keepAnswered(session: ChatSession): () => void {
  const { chatId, me } = session.get();
  const draft = draftOf(chatId, me);
  const mayAnswer = (state: ChatState) =>
    !state.editing && session.kind.takesChange(state, "answer", []);
  let before = session.get();

  function note(answers: string | undefined): void {
    if (draft.get().answers !== answers) draft.answer(answers);
  }

  async function bringBack(): Promise<void> {
    const { answers } = draft.get();
    const isWanted = () => {
      const { replyingTo, editing } = session.get();
      return answers === draft.get().answers && answers !== replyingTo?.created && !editing;
    };
    if (!isWanted()) return;
    // Sent or given up in the same chat, open above this one.
    if (!answers) return session.reply(null);
    // What the chat holds comes with its first frame.
    const held = session.get().messages.find(({ created }) => created === answers);
    const message = held ?? (await dbService.getMessagesByCreated(chatId, [answers], me))[0];
    if (!isWanted()) return;
    if (hasWords(message)) return session.resumeReply(message);
    session.reply(null);
    note(undefined);
  }
  const resume = () => inBackground("Bringing back what a draft answers", bringBack());

  function align(): void {
    const { replyingTo } = session.get();
    if (replyingTo) note(replyingTo.created);
    else resume();
  }

  /** The draft may have been read anew, or has got words back that weren't sent. The chat may be open twice. */
  function followDraft(): void {
    if (session.get().isInFront) align();
  }

  function follow(): void {
    const { replyingTo, editing, isInFront } = session.get();
    const last = before;
    before = session.get();
    if (editing) return;
    const isBack = (isInFront && !last.isInFront) || (mayAnswer(before) && !mayAnswer(last));
    if (replyingTo?.created !== last.replyingTo?.created) note(replyingTo?.created);
    else if (isBack) resume();
  }

  /** Else it would be quoted by whatever is written here next, however much later. */
  function dropWordless(): void {
    if (!hasText(draft.get())) note(undefined);
  }

  const stop = allOf(session.subscribe(follow), draft.subscribe(followDraft), dropWordless);
  // A search takes the field away, and ends when one of its messages is answered.
  align();
  return stop;
}
