import { type KeyboardEvent, useEffect, useEffectEvent, useState } from "react";
import { mayShowChats } from "@/core/appLock";
import { trim } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { isSubmitKey } from "@/ui/kit/fields/TextField";
import { EMsgTypes } from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./banner.module.css";
import { hideBanner } from "./banners";

interface InputBarProps {
  otherUser: FriendProfile;
  myMessageCallback(reply: { value: string; type: EMsgTypes }): void;
  onCutOff: ((text: string) => void) | undefined;
}

export function TopNotificationInputBar({ otherUser, myMessageCallback, onCutOff }: InputBarProps) {
  const [value, setValue] = useState("");
  const hasText = trim(value) !== "";

  const leave = useEffectEvent(() => {
    // Whoever closes it has given the answer up.
    if (hasText && !mayShowChats()) onCutOff?.(value);
  });
  useEffect(() => () => leave(), []);

  function send(): void {
    setValue("");
    if (hasText) myMessageCallback({ value, type: EMsgTypes.text });
  }

  /** On the screen's own keyboard Enter breaks the line, as in a chat. */
  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === "Escape") hideBanner();
    if (!isSubmitKey(event) || event.shiftKey || !matchMedia("(pointer: fine)").matches) return;
    event.preventDefault();
    send();
  }

  return (
    <div className={styles.reply}>
      {otherUser.isBlockedByFriend && (
        <p>{translateText("NOT_ACCEPTING_MESSAGES", formatNumber(otherUser.userNumber))}</p>
      )}
      <textarea
        // biome-ignore lint/a11y/noAutofocus: it is opened in order to type
        autoFocus
        aria-label={translateText("ENTER_TEXT_HERE")}
        placeholder={translateText("ENTER_TEXT_HERE")}
        value={value}
        onChange={(event) => setValue(event.target.value)}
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
