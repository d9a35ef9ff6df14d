/*
 * Shows a fixed heading and paragraphs about the offline lock.
 */
import { translateText } from "@/core/texts";
import styles from "./info.module.css";

/**
 * Each word ends a text key, as ONE makes `OFFLINE_LOCK_ONE`; their order is that on the screen.
 */
const PARAGRAPHS = ["ONE", "TWO", "THREE", "FOUR", "SIX"] as const;

export function OfflineLockedInfoModal() {
  return (
    <div className={styles.notice}>
      <h2>{translateText("OFFLINE_LOCK")}</h2>
      {PARAGRAPHS.map((number) => (
        <p key={number}>{translateText(`OFFLINE_LOCK_${number}`)}</p>
      ))}
    </div>
  );
}
