/*
 * Stands below the chat while messages are being selected: it shows how many are chosen and passes
 * them on to be erased.
 */
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { useChat, useChatSession } from "../session/context";
import { deletemessage } from "../session/erase";
import styles from "./footer.module.css";

export function ChatDeleteFooter() {
  const session = useChatSession();
  const count = useChat(({ selection }) => selection?.length ?? 0);
  // Reads the selection at the click, not at the last rendering. No selection counts as an empty
  // one, for which the button is disabled.
  const erase = () => deletemessage(session, session.get().selection ?? []);
  return (
    <div className={styles.selection} data-testid="chatDeleteFooter_View_1">
      <p role="status" data-testid="chatDeleteFooter_Text_1">
        {translateText("COUNT_SELECTED", count)}
      </p>
      <TextButton
        className={styles.erase}
        disabled={count === 0}
        data-testid="chatDeleteFooter_Text_3"
        onClick={erase}
      >
        {translateText("ERASE")}
      </TextButton>
    </div>
  );
}
