/*
 * Shows how an own message that hasn't arrived stands, and lets its sender decide what becomes of
 * it. A spinner is drawn while it is being resent, otherwise a button. A press on the button, or
 * an event on the message's own channel, asks the question, and the answer comes back to be
 * carried out through the chat session.
 */
import { resendButtonChannel } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { useHasFailedHere } from "@/core/media/failedHere";
import { translateText } from "@/core/texts";
import { awaitsFirst } from "@/groups/standing";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import type { MessageRecord } from "@/wire/records/message";
import { waitsForConnection } from "../../message/deliveryMarks";
import { activeResendMessages } from "../../session/activeResends";
import { useChat, useChatSession } from "../../session/context";
import { askAboutFailed, discardOrErase, type ResendAnswer } from "./failedMessage";
import styles from "./resend.module.css";

/** The red mark beside an own message that didn't arrive, or a clock while it will go by itself. */
export function ResendButton({ message }: { message: MessageRecord }) {
  const session = useChatSession();
  const isResending = useStore(activeResendMessages, (times) => times.has(message.created));
  const isWaiting = waitsForConnection(message, useHasFailedHere(message));
  // Used twice: as the label of the clock, and as the title of the sheet that a press on it opens.
  const awaited = useChat(({ chat, me }) =>
    awaitsFirst(chat, me) ? "GROUP_ALONE" : "WAITING_FOR_CONNECTION",
  );

  // Going back matches neither answer, so the message stays as it is.
  function obey(answer: ResendAnswer): void {
    if (answer === "discard") {
      inBackground("Discarding a message", discardOrErase(session, message));
    }
    if (answer === "resend") inBackground("Resending a message", session.resend(message));
  }

  function ask(): void {
    dismissKeyboard();
    inBackground("Asking about a failed message", askAboutFailed(message, awaited, obey));
  }

  // Has to stand above the early return for the spinner, because React needs the same hooks in the
  // same order at each drawing.
  useLocalEvent(resendButtonChannel(message.created), ask);

  // The spinner takes no presses, so a second resend can't be started from here while one is
  // running.
  if (isResending) {
    return (
      <span data-testid="appButton_ActivityIndicator_1" className={styles.resend}>
        <ActivityIndicator size={18} />
      </span>
    );
  }
  return (
    <IconButton
      name={isWaiting ? "Time-01" : "alert"}
      size={22}
      label={translateText(isWaiting ? awaited : "NOT_DELIVERED_ACTION")}
      className={classNames(styles.resend, isWaiting && styles.waiting)}
      onClick={ask}
    />
  );
}
