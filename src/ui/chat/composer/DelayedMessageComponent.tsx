import { useAppSelector } from "@/core/store";
import { CustomBarLoader } from "@/ui/kit/marks/Progress";
import { useChat } from "../session/context";
import styles from "../text/composer.module.css";

/** Runs while messages that waited on the server for this chat are still being taken in. */
export function DelayedMessageComponent({ isGroup }: { isGroup: boolean }) {
  const chatId = useChat((state) => state.chatId);
  const isCatchingUp = useAppSelector((state) => {
    const batch = isGroup ? state.isSocketGroupProcessed : state.isSocketProcessed;
    return !batch.isProcessed && batch.processedIds.includes(chatId);
  });
  return isCatchingUp && <CustomBarLoader className={styles.loader} />;
}
