/*
 * Shows the contact held in `pendingContact` as a card in the colours of a sent bubble, between a
 * button that drops it and one that sends it. Both go through the session: cancelling writes null
 * to `pendingContact`, while the promise of `sendPendingContact` is handed to `inBackground`, so
 * the click doesn't wait for it. The card follows that one field and is gone as soon as it is
 * null.
 */
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { YarvoNumberFormator } from "@/ui/kit/marks/YarvoNumberFormator";
import { ChatsendIcon } from "../composer/ChatsendIcon";
import { useChat, useChatSession } from "../session/context";
import { bubbleColorsOf } from "./bubbleColors";
import styles from "./footer.module.css";

/** A contact card that waits to be sent. */
export function ContactPreview() {
  const session = useChatSession();
  const me = useChat((state) => state.me);
  const contact = useChat(({ pendingContact }) => pendingContact);
  // Stays below the three hooks: React needs the same hooks in the same order in every render,
  // whether or not a contact is pending.
  if (!contact) return null;
  return (
    <div className={styles.contact} data-testid="contactPreview">
      <IconButton
        name="Cross-01"
        label={translateText("CANCEL")}
        variant="accent"
        onClick={() => session.set({ pendingContact: null })}
      />
      <div className={styles.card} style={bubbleColorsOf({ user: me, isMine: true })}>
        <FirstCharComponent user={contact} size={40} />
        <div className="grow">
          <p className="one-line">
            <b>{contact.userName || contact.userAlias || translateText("UNKNOWN_NAME")}</b>
          </p>
          <YarvoNumberFormator number={contact.userNumber} />
        </div>
      </div>
      <ChatsendIcon
        label={translateText("SEND")}
        onPress={() => inBackground("Sending a contact", session.sendPendingContact())}
      />
    </div>
  );
}
