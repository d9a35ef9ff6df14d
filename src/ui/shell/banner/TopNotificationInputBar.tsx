/*
 * Draws the field in which a banner's message is answered, with a send button beside it. The text
 * is held here as state and goes out through `onWrite` with each edit. Sending clears the field
 * and hands the text to `myMessageCallback`, while Escape hides the banner. When the field
 * unmounts, for whatever reason, `onLeave` is called.
 */
import { type KeyboardEvent, useEffect, useEffectEvent, useState } from "react";
import { trim } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { isForInputMethod } from "@/device/shared/inputMethod";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextArea } from "@/ui/kit/fields/TextArea";
import { EMsgTypes } from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./banner.module.css";
import { hideBanner } from "./banners";

interface InputBarProps {
  otherUser: FriendProfile;
  myMessageCallback(reply: { value: string; type: EMsgTypes }): void;
  onWrite: ((text: string) => void) | undefined;
  onLeave: (() => void) | undefined;
}

export function TopNotificationInputBar({ otherUser, myMessageCallback, ...on }: InputBarProps) {
  const [value, setValue] = useState("");
  const hasText = trim(value) !== "";

  // The cleanup is set up once, on mounting. The effect event lets it call the `onLeave` of the
  // latest render, not that of the first.
  const leave = useEffectEvent(() => on.onLeave?.());
  useEffect(() => () => leave(), []);

  function send(): void {
    setValue("");
    // `value` is still this render's text, although the state was cleared just above. Blanks alone
    // are cleared and not sent; other text goes out untrimmed.
    if (hasText) myMessageCallback({ value, type: EMsgTypes.text });
  }

  /** On the screen's own keyboard Enter breaks the line, as in a chat. */
  function onKeyDown(event: KeyboardEvent): void {
    if (isForInputMethod(event.nativeEvent)) return;
    const isSent =
      event.key === "Enter" && !event.shiftKey && matchMedia("(pointer: fine)").matches;
    // Shift+Enter leaves here with its default intact, so it breaks the line.
    if (!isSent && event.key !== "Escape") return;
    // Else Escape would take the screen below as well.
    event.preventDefault();
    if (isSent) send();
    else hideBanner();
  }

  return (
    <div className={styles.reply}>
      {otherUser.isBlockedByFriend && (
        <p>{translateText("NOT_ACCEPTING_MESSAGES", formatNumber(otherUser.userNumber))}</p>
      )}
      <TextArea
        autoFocus
        aria-label={translateText("ENTER_TEXT_HERE")}
        placeholder={translateText("ENTER_TEXT_HERE")}
        value={value}
        onChange={({ target }) => {
          setValue(target.value);
          on.onWrite?.(target.value);
        }}
        onKeyDown={onKeyDown}
      />
      <IconButton
        name="Send-01"
        label={translateText("SEND")}
        variant={hasText ? "filled" : "plain"}
        onClick={send}
      />
    </div>
  );
}
