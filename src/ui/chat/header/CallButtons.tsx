import { callContact } from "@/contacts/calling";
import { useConnectionWait } from "@/core/state/waits";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { marksAround } from "@/ui/kit/marksAround";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./header.module.css";

/** In a narrow window the header makes room for the call buttons. */
const inHeader = marksAround("header", "data-calls");

/** For somebody who takes calls. While there is no line, nobody sees the buttons, and nothing moves into their place. */
export function CallButtons({ person }: { person: FriendProfile }) {
  const isConnecting = useConnectionWait() !== undefined;
  const isBusy = useAppSelector((state) => state.isCallButtonsDisabled);

  const button = { variant: "accent", disabled: isBusy } as const;
  return (
    <div
      ref={inHeader}
      className={classNames(styles.calls, isConnecting && styles.offline)}
      data-testid="chatHeader_View_6"
    >
      <IconButton
        name="VideoCall"
        label={translateText("VIDEO_CALL")}
        {...button}
        onClick={() => callContact(person, false)}
      />
      <IconButton
        name="Call"
        label={translateText("AUDIO_CALL")}
        {...button}
        onClick={() => callContact(person)}
      />
    </div>
  );
}
