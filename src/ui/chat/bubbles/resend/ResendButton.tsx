import { useState } from "react";
import { resendButtonChannel } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import type { MessageRecord } from "@/wire/records/message";
import { useChatSession } from "../../session/context";
import { askAboutFailed, discardMessage, type ResendAnswer } from "./failedMessage";
import styles from "./resend.module.css";

/** The red mark beside an own message that didn't arrive. */
export function ResendButton({ message }: { message: MessageRecord }) {
  const session = useChatSession();
  const [isResending, setResending] = useState(false);

  function obey(answer: ResendAnswer): void {
    if (answer === "discard") inBackground("Discarding a message", discardMessage(message));
    if (answer !== "resend") return;
    setResending(true);
    const attempt = session.resend(message).finally(() => setResending(false));
    inBackground("Resending a message", attempt);
  }

  function ask(): void {
    dismissKeyboard();
    inBackground("Asking about a failed message", askAboutFailed(message, obey));
  }

  useLocalEvent(resendButtonChannel(message.created), ask);

  if (isResending || globalState.activeResendMessages[message.created]) {
    return (
      <span data-testid="appButton_ActivityIndicator_1" className={styles.resend}>
        <ActivityIndicator size={18} />
      </span>
    );
  }
  return (
    <IconButton
      name="alert"
      size={22}
      label={translateText("NOT_DELIVERED_ACTION")}
      className={styles.resend}
      onClick={ask}
    />
  );
}
