import { useState } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { EMsgTypes } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./banner.module.css";

interface InputBarProps {
  otherUser: FriendProfile;
  myMessageCallback(reply: { value: string; type: EMsgTypes }): void;
}

export function TopNotificationInputBar({ otherUser, myMessageCallback }: InputBarProps) {
  const [value, setValue] = useState("");
  const hasText = value.trim() !== "";

  function send(): void {
    setValue("");
    if (hasText) myMessageCallback({ value, type: EMsgTypes.text });
  }

  return (
    <div className={styles.reply}>
      {otherUser.isBlockedByFriend && (
        <p>{otherUser.userNumber} is not accepting messages right now.</p>
      )}
      <textarea
        // biome-ignore lint/a11y/noAutofocus: it is opened in order to type
        autoFocus
        aria-label={translateText("ENTER_TEXT_HERE")}
        placeholder={translateText("ENTER_TEXT_HERE")}
        value={value}
        onChange={(event) => setValue(event.target.value)}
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
