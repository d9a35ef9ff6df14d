/*
 * Draws the text field of a chat and sorts out what is pasted or typed into it. Pictures and
 * videos go to the owner as files, other pastes are left to the browser with a notice if they get
 * cut, and the send key sends. The text itself is held by the owner, which gets every change
 * together with the caret.
 */
import type { ClipboardEvent, Ref } from "react";
import { showMessage } from "@/core/alerts";
import { countText, translateText } from "@/core/texts";
import { TextArea } from "@/ui/kit/fields/TextArea";
import styles from "../text/composer.module.css";
import { isSendKey } from "../text/sendKey";
import { MAX_TEXT_LENGTH } from "./composition";

/** The browser drops what doesn't fit of a pasted text, without a word. */
function tellOfCutPaste({ clipboardData, currentTarget }: ClipboardEvent<HTMLTextAreaElement>) {
  const { value, selectionStart, selectionEnd } = currentTarget;
  // Selected text is replaced, so its length counts as free: with 10 characters left and 5
  // selected, 15 fit.
  const room = MAX_TEXT_LENGTH - value.length + (selectionEnd - selectionStart);
  // A text area counts a line break as one character, so a pasted "\r\n" mustn't count as two.
  if (clipboardData.getData("text").replaceAll("\r\n", "\n").length <= room) return;
  showMessage(translateText("PASTE_WAS_CUT", countText(MAX_TEXT_LENGTH)), "neutral");
}

/** An office program adds a picture of the text that it copies. */
function mediaIn({ types, files }: DataTransfer): File[] {
  // Both types together mark formatted text, whose files are ignored so that the words get pasted.
  const isText = types.includes("text/plain") && types.includes("text/html");
  return isText ? [] : [...files].filter(({ type }) => /^(?:image|video)\//.test(type));
}

interface FieldProps {
  value: string;
  isFading: boolean;
  /**
   * `caret` is the end of the selection after the change.
   */
  onTextChange(text: string, caret: number): void;
  onSend(): void;
  onPasteMedia(files: File[]): void;
  ref: Ref<HTMLTextAreaElement>;
}

export function ChatTextInputBar({ value, isFading, ref, ...on }: FieldProps) {
  return (
    <div className={styles.field} data-text={value} data-fading={isFading || undefined}>
      <TextArea
        ref={ref}
        rows={1}
        dir="auto"
        autoCorrect="on"
        maxLength={MAX_TEXT_LENGTH}
        aria-label={translateText("TEXT")}
        placeholder={translateText(isFading ? "FADE_MESSAGE_PLACEHOLDER_2" : "TEXT")}
        data-testid="chatTextInputBar_TextInput_1"
        value={value}
        onChange={({ target }) => on.onTextChange(target.value, target.selectionEnd)}
        onPaste={(event) => {
          const media = mediaIn(event.clipboardData);
          if (media.length === 0) return tellOfCutPaste(event);
          // Only for media; a text paste has to keep the browser's default, which inserts it.
          event.preventDefault();
          on.onPasteMedia(media);
        }}
        onKeyDown={(event) => {
          if (!isSendKey(event)) return;
          // Otherwise the key that sends would also put a line break into the field.
          event.preventDefault();
          on.onSend();
        }}
      />
    </div>
  );
}
