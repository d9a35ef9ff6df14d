/*
 * Draws the button that hands the message and its chat's session to askToCancel, running the
 * result in the background.
 */
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import { askToCancel } from "../../bubbles/resend/failedMessage";
import { useChatSession } from "../../session/context";
import styles from "./transfer.module.css";

/** The cross in the ring of a file that is on its way out. */
export function CancelUpload({ message }: { message: MessageRecord }) {
  // Read while rendering, because a hook can't be called from the click handler that needs the
  // session.
  const session = useChatSession();
  return (
    <button
      type="button"
      aria-label={translateText("CANCEL_SENDING")}
      className={styles.cancel}
      onClick={() => inBackground("Cancelling an upload", askToCancel(session, message))}
    >
      <Icon name="close" size={14} />
    </button>
  );
}
