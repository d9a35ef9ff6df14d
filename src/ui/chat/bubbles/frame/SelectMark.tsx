import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import type { MessageRecord } from "@/wire/records/message";
import { useChat, useChatSession } from "../../session/context";
import { isSelected } from "../../session/state";
import styles from "./BubbleFrame.module.css";

export function useIsSelecting(): boolean {
  return useChat(({ selection }) => selection !== null);
}

/**
 * The check mark of selection mode. It lies over its whole row, so nothing in the row can be
 * pressed by mistake.
 */
export function SelectMark({ message, labelId }: { message: MessageRecord; labelId: string }) {
  const session = useChatSession();
  const isChecked = useChat((state) => isSelected(state, message));
  return (
    <span className={styles.select}>
      <input
        type="checkbox"
        aria-labelledby={labelId}
        checked={isChecked}
        onChange={() => session.toggleSelected(message)}
      />
      <AnimatedRadioButton isSelected={isChecked} />
    </span>
  );
}
