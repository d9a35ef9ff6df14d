/*
 * Draws the bar in which a chat's text is written, edited and sent. The words live in the
 * composer: the field reports each change to onTextChange, which writes it there, and the bar is
 * drawn again from the store. New messages and edits share the field and the button, since
 * composer.submit chooses between them by itself. Only the place of a typed "@" and the typing
 * notices are kept beside it.
 */
import { useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { durationText, translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { notePress } from "@/ui/kit/gestures/doubleTap";
import { takeLostFocus } from "@/ui/kit/layers/focus";
import { pasteMediaFor } from "../preview/sendToChat";
import { useChat, useChatSession } from "../session/context";
import { isInGroup, partnerOf } from "../session/peer";
import type { ChatState } from "../session/state";
import styles from "../text/composer.module.css";
import { AttachButton } from "./ChatAttachmentOptions";
import { ChatsendIcon, keepCaret } from "./ChatsendIcon";
import { ChatTextInputBar } from "./ChatTextInputBar";
import type { Composer } from "./composer";
import { hasText, isAtTyped, type Member, withMention, withText } from "./composition";
import { DelayedMessageComponent } from "./DelayedMessageComponent";
import { MentionModal } from "./MentionModal";
import { QuickButtons } from "./QuickButtons";
import { createTypingNotices } from "./typingNotices";
import { useFieldFocus } from "./useFieldFocus";
import { useVoiceBar } from "./voiceBar";

/**
 * Undefined in a note to self, so the typing notices are given no reader there.
 */
function readerOfTyping(state: ChatState): string | undefined {
  return state.isNoteToSelf ? undefined : partnerOf(state)?.userNumber;
}

/**
 * A length found in bubbleTimerOptions is shown in its own wording; another number of seconds
 * falls back to durationText.
 */
function TimerNote({ seconds }: { seconds: number }) {
  const timer = globalState.bubbleTimerOptions.find(({ value }) => value === seconds);
  const duration = timer?.text ?? durationText(seconds, "second");
  return (
    <p className={styles.note} data-testid="inputBar_Text_1">
      {translateText("MESSAGES_WILL_DISSAPEAR_AFTER_SEEN", duration)}
    </p>
  );
}

/** Nothing outside this bar is drawn again for a key press. */
export function InputBar({ composer }: { composer: Composer }) {
  const session = useChatSession();
  const written = useStore(composer);
  const isEditing = useChat(({ editing }) => editing !== null);
  const isGroup = useChat(isInGroup);
  const bubbleDuration = useChat((state) => state.bubbleDuration);
  const field = useFieldFocus();
  const voiceBar = useVoiceBar(isEditing);
  // The initialiser runs once, so one set of notices lasts as long as the bar and keeps the reader
  // found at the first drawing.
  const [typing] = useState(() => createTypingNotices(readerOfTyping(session.get())));
  /** Behind the "@" that has just been typed. */
  const [mentionCaret, setMentionCaret] = useState<number | null>(null);
  // Starting an edit doesn't clear mentionCaret, so the list has to be held back here while the
  // edit lasts.
  const isMentioning = mentionCaret !== null && !isEditing;
  // An edit can be submitted with an empty field too: a picture may lose its caption, and an
  // emptied text simply ends the edit.
  const canSend = isEditing || hasText(written);
  const row = useRef<HTMLDivElement>(null);
  const hasVoiceBar = voiceBar !== undefined;

  // Not the microphone, which a second press would switch on again, nor the field with its keyboard.
  useEffect(() => (hasVoiceBar ? () => takeLostFocus(row.current) : undefined), [hasVoiceBar]);

  // `written` is still what was last drawn, which lets isAtTyped compare the text before and after
  // the key press. Any change that isn't a fresh "@" closes the list.
  function onTextChange(text: string, caret: number): void {
    setMentionCaret(isGroup && !isEditing && isAtTyped(written, text, caret) ? caret : null);
    composer.write(withText(written, text, caret));
    if (text && !isEditing) typing.typed();
  }

  function mention(member: Member, caret: number): void {
    // The new text must be in the field before the caret is set. Without flushSync the selection
    // would be cut to the length of the old text.
    flushSync(() => composer.write(withMention(written, member, caret)));
    // With the caret at 4 behind "Hi @" and the name Ben this is 4 + 3 + 1 = 8, one place past the
    // end of the name.
    const behindName = caret + member.userName.length + 1;
    field.current?.focus({ preventScroll: true });
    field.current?.setSelectionRange(behindName, behindName);
    setMentionCaret(null);
  }

  function send(): void {
    // The button is missing when there is nothing to send, but the field can still call this
    // through onSend.
    if (!canSend) return;
    setMentionCaret(null);
    typing.sent();
    inBackground("Sending a text", composer.submit());
  }

  // The status line stays in place and only its text changes, as screen readers announce changes
  // within a region they already know. The row is hidden rather than removed during a voice note,
  // so the field keeps its state.
  return (
    <div className={styles.bar} data-testid="inputBar_View_1">
      <p role="status" className="unseen">
        {isMentioning && translateText("MENTION_A_MEMBER")}
      </p>
      {isMentioning && (
        <MentionModal
          callBack={(member) => mention(member, mentionCaret)}
          onClose={() => setMentionCaret(null)}
        />
      )}
      {bubbleDuration > 0 && !isGroup && !isEditing && <TimerNote seconds={bubbleDuration} />}
      {voiceBar}
      <section
        ref={row}
        aria-label={translateText("TEXT")}
        tabIndex={-1}
        className={styles.row}
        hidden={hasVoiceBar}
        data-testid="inputBar_View_2"
      >
        <DelayedMessageComponent isGroup={isGroup} />
        {isEditing ? (
          <IconButton
            name="Cross-01"
            label={translateText("CANCEL_EDIT")}
            variant="accent"
            onMouseDown={keepCaret}
            onClick={(event) => {
              notePress(event);
              session.edit(null);
            }}
          />
        ) : (
          <AttachButton isGroup={isGroup} />
        )}
        <ChatTextInputBar
          ref={field}
          value={written.value}
          isFading={bubbleDuration > 0}
          onTextChange={onTextChange}
          onSend={send}
          onPasteMedia={(files) => {
            // An edit changes one message's text, so files pasted during it are ignored.
            if (!isEditing) inBackground("Pasting", pasteMediaFor(session, files));
          }}
        />
        <QuickButtons isGroup={isGroup} isCollapsed={canSend} />
        {canSend && (
          <ChatsendIcon label={translateText(isEditing ? "SAVE_EDIT" : "SEND")} onPress={send} />
        )}
      </section>
    </div>
  );
}
