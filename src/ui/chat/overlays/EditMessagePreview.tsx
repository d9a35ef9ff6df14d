import { useChat, useCoversMessages } from "../session/context";
import styles from "./overlays.module.css";

/** Dims the messages while one is edited. The footer is drawn after it, and so lies above. */
export function EditMessagePreview() {
  const isEditing = useChat(({ editing }) => editing !== null);
  useCoversMessages(isEditing);
  return isEditing && <div className={styles.dimmed} />;
}
