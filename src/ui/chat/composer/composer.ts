import { leftTexts } from "@/core/chats/sentTexts";
import { createStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { allOf } from "@/core/events";
import { isImageOrVideo } from "@/core/helpers/content";
import { dbService } from "@/db";
import { readLiving } from "@/messaging/files/erasure";
import { mayBeEdited } from "@/services/menus/contextMenu";
import { SLOW_DOUBLE_TAP_MS } from "@/ui/kit/gestures/doubleTap";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import type { ChatSession } from "../session/types";
import {
  type Composition,
  compositionFrom,
  compositionOf,
  hasText,
  NOTHING_WRITTEN,
  outgoingText,
} from "./composition";
import { createDraftKeeper, draftOf } from "./draftKeeper";
import { editableText, withNamedMentions } from "./editableText";

export interface ComposerOwner
  extends Pick<ChatSession, "send" | "submitEdit" | "edit" | "takesEdit"> {
  chatId: string;
  me: string;
}

interface Edit {
  message: MessageRecord;
  before: Composition;
  written: Composition;
  isSubmitting?: boolean;
}

export type Composer = ReturnType<typeof createComposer>;

/** The text of one chat's field. An edit lies over the draft, which is there again when it ends. Both outlast the app. */
export function createComposer(owner: ComposerOwner) {
  const draft = draftOf(owner.chatId, owner.me);
  const edits = createDraftKeeper(owner.chatId, owner.me, "edit");
  let edit: Edit | null = null;
  /** The draft that lay under the last edit as somebody pressed to save that. */
  let aside: { draft: Composition; pressedAt: number } | undefined;
  const edited = createStore<Composition | undefined>(undefined);

  function setEdited(current: Edit, written: Composition): void {
    current.written = written;
    edited.set(edit?.written);
  }

  function forgetEdit(): void {
    edits.keep(NOTHING_WRITTEN);
    edits.save();
  }

  async function nameMentions(started: Edit): Promise<void> {
    const named = await withNamedMentions(started.message);
    if (!named || started.written !== started.before) return;
    started.before = named;
    setEdited(started, named);
  }

  async function submitEdit(current: Edit): Promise<void> {
    if (current.isSubmitting) return;
    const { written } = current;
    const isWhole = () => current.written.value === written.value;
    const text = hasText(written) ? outgoingText(written) : "";
    // A picture can do without its caption; a text can't do without its words.
    const isEmptied = !text && !isImageOrVideo(current.message.type);
    if (isEmptied || text === outgoingText(current.before)) return owner.edit(null);
    current.isSubmitting = true;
    try {
      const isSaved = await owner.submitEdit(text, isWhole);
      if (!isSaved) return;
      // What was typed meanwhile is in the field, and still to be saved.
      if (!isWhole()) current.before = written;
      // If its author could write no more meanwhile, these words were kept.
      else if (edits.read().edits === current.message.created) forgetEdit();
    } finally {
      current.isSubmitting = false;
    }
  }

  /** The field is free for the next words at once, and gets these back if they weren't stored. */
  async function sendDraft(): Promise<void> {
    const sent = draft.get();
    if (!hasText(sent)) return;
    draft.write(NOTHING_WRITTEN);
    await draft.send(sent, (noteMessage) =>
      owner.send(outgoingText(sent), EMsgTypes.text, noteMessage),
    );
  }

  async function hasMessage(words: Composition, keptAt: number): Promise<boolean> {
    const { edits: created } = words;
    if (created) {
      // It may have gone again since, and mustn't leave its words behind.
      const key = { conversationId: owner.chatId, user: owner.me };
      return dbService.isMessageKnown({ ...key, created, time: created }, owner.me);
    }
    // The app may have been closed after the message was stored, and before that was noted here.
    if (keptAt === 0) return false;
    return dbService.hasSaidSince(keptAt, outgoingText(words), owner.chatId, owner.me);
  }

  /** Texts, and words under photos, come back here if the app was closed before a message had them. */
  async function bringBack(): Promise<void> {
    const unsent: { words: Composition; take(): boolean }[] = [];
    for (const { text, keptAt, take } of leftTexts(owner.chatId, owner.me)) {
      const left = compositionFrom(text);
      const { edits: _created, ...words } = left;
      if (await hasMessage(left, keptAt)) take();
      else unsent.push({ words, take });
    }
    for (const { words, take } of unsent.toReversed()) if (take()) draft.giveBack(words);
  }

  return {
    get: () => edited.get() ?? draft.get(),
    subscribe: (listener: () => void) =>
      allOf(edited.subscribe(listener), draft.subscribe(listener)),
    write(written: Composition): void {
      if (edit) {
        setEdited(edit, written);
        edits.keep({ ...written, edits: edit.message.created });
      } else draft.write(written);
    },
    /**
     * Null ends the editing. The same message again changes nothing. Words that their author may not save now are kept for
     * `resumeEdit`.
     */
    setEditing(message: MessageRecord | null): void {
      if (message?.id === edit?.message.id) return;
      const before = compositionOf(message ? [editableText(message)] : []);
      const left = edits.read();
      const goesOn = left.edits !== undefined && left.edits === message?.created;
      const isHeldUp = !message && edit && !owner.takesEdit(edit.message);
      if (left.edits && !goesOn && !isHeldUp) forgetEdit();
      edit = message && { message, before, written: goesOn ? left : before };
      edited.set(edit?.written);
      if (edit) inBackground("Naming the mentions of an edit", nameMentions(edit));
    },
    /**
     * Goes on with an edit that was cut short: the chat or the app was closed, or its author could write no more. If it
     * comes too late, its words are kept in the draft.
     */
    async resumeEdit(): Promise<void> {
      const { edits: created, ...written } = edits.read();
      if (!created) return;
      const key = { conversationId: owner.chatId, created, user: owner.me };
      const message = await readLiving(key, owner.me);
      // The chat may have been opened twice meanwhile.
      if (edit || edits.read().edits !== created) return;
      if (message && mayBeEdited(message)) return owner.edit(message);
      if (message) draft.giveBack(written);
      forgetEdit();
    },
    async submit(): Promise<void> {
      const pressedAt = performance.now();
      // A half-written draft has just come back under the same button, and a hasty second press
      // would send it.
      const isHasty =
        aside?.draft === draft.get() && pressedAt - aside.pressedAt < SLOW_DOUBLE_TAP_MS;
      if (edit || isHasty) aside = { draft: draft.get(), pressedAt };
      if (edit) await submitEdit(edit);
      else if (!isHasty) await sendDraft();
    },
    saveDraft(): void {
      edits.save();
      draft.publish();
    },
    /** Another screen may have erased the chat, and its draft with it. */
    restoreDraft(): void {
      draft.refresh();
      inBackground("Bringing back what was not sent", bringBack());
    },
  };
}
