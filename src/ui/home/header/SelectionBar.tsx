/*
 * Shows how many chats are selected and offers to select the rows on show. Count and pressed state
 * come from the app store, and a press only dispatches to it, so the bar keeps no state of its
 * own.
 */
import { appStore, selectAllConversations, useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import type { ConversationRecord } from "@/wire/records/conversation";
import styles from "./header.module.css";

/** `chats` are the rows on show: "Select all" takes nothing that the person can't see. */
export function SelectionBar({ chats }: { chats: readonly ConversationRecord[] }) {
  const { selectionArray, isSelectAll } = useAppSelector((state) => state.conversationSelection);

  function toggleAll(): void {
    // Keyed by chat id, because the count here and the erasing in the header both go by the keys:
    // rows a and b become { a: …, b: … }. An empty list never gets here, as the button is then
    // disabled.
    const all = Object.fromEntries(chats.map((chat) => [chat.chatId, chat]));
    appStore.dispatch(selectAllConversations(all));
  }

  return (
    <div className={styles.selectionBar}>
      <span role="status" className="one-line grow">
        {translateText("COUNT_SELECTED", Object.keys(selectionArray).length)}
      </span>
      <button
        type="button"
        aria-pressed={isSelectAll}
        disabled={chats.length === 0}
        className={styles.selectAll}
        onClick={toggleAll}
      >
        {translateText("SELECT_ALL")}
        <AnimatedRadioButton isSelected={isSelectAll} />
      </button>
    </div>
  );
}
