import type { ClipboardEvent, KeyboardEvent, Ref } from "react";
import { showMessage } from "@/core/alerts";
import { countText, translateText } from "@/core/texts";
import { isSubmitKey } from "@/ui/kit/fields/TextField";
import styles from "./composer.module.css";
import { MAX_TEXT_LENGTH } from "./composition";

/** A keyboard on the screen leaves the page less than this share of its height. */
const SHARE_ABOVE_KEYBOARD = 0.7;

/** An iPad on its side still gives the height that it has upright. An old one doesn't say how it is held. */
function screenHeight(): number {
  const { width, height, orientation } = screen;
  const isOnItsSide = orientation?.type.startsWith("landscape");
  return isOnItsSide ? Math.min(width, height) : height;
}

export function isFromScreenKeyboard({ code }: Pick<KeyboardEvent, "code">): boolean {
  const height = visualViewport?.height ?? innerHeight;
  const isSqueezed = height < screenHeight() * SHARE_ABOVE_KEYBOARD;
  return code === "" || (isSqueezed && matchMedia("(pointer: coarse)").matches);
}

/** On a keyboard of keys Enter sends and Shift+Enter breaks the line; on the screen it only breaks. */
export function isSendKey(event: KeyboardEvent): boolean {
  if (!isSubmitKey(event) || event.shiftKey) return false;
  return event.ctrlKey || event.metaKey || !isFromScreenKeyboard(event);
}

/** The browser drops what doesn't fit of a pasted text, without a word. */
function tellOfCutPaste({ clipboardData, currentTarget }: ClipboardEvent<HTMLTextAreaElement>) {
  const { value, selectionStart, selectionEnd } = currentTarget;
  const room = MAX_TEXT_LENGTH - value.length + (selectionEnd - selectionStart);
  if (clipboardData.getData("text").replaceAll("\r\n", "\n").length <= room) return;
  showMessage(translateText("PASTE_WAS_CUT", countText(MAX_TEXT_LENGTH)), "neutral");
}

/** An office program adds a picture of the text that it copies. */
function mediaIn({ types, files }: DataTransfer): File[] {
  const isText = types.includes("text/plain") && types.includes("text/html");
  return isText ? [] : [...files].filter(({ type }) => /^(?:image|video)\//.test(type));
}

interface FieldProps {
  value: string;
  isFading: boolean;
  onTextChange(text: string, caret: number): void;
  onSend(): void;
  onPasteMedia(files: File[]): void;
  ref: Ref<HTMLTextAreaElement>;
}

export function ChatTextInputBar({ value, isFading, ref, ...on }: FieldProps) {
  return (
    <div className={styles.field} data-text={value} data-fading={isFading || undefined}>
      <textarea
        ref={ref}
        rows={1}
        dir="auto"
        autoComplete="off"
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
          event.preventDefault();
          on.onPasteMedia(media);
        }}
        onKeyDown={(event) => {
          if (!isSendKey(event)) return;
          event.preventDefault();
          on.onSend();
        }}
      />
    </div>
  );
}
