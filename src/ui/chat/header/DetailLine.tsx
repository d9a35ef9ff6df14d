import type { ReactNode } from "react";
import { useConnectionWait } from "@/core/state/waits";
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import styles from "./header.module.css";

/**
 * The last line under the name. While the app connects it says so, and the name stays where it is: what is written
 * meanwhile goes to this person, however long the wait.
 */
export function DetailLine({ children }: { children?: ReactNode }) {
  const connecting = useConnectionWait();
  if (!connecting) return children;
  return (
    <span
      aria-hidden
      className={classNames(styles.connecting, !children && styles.below)}
      data-testid="chatHeader_Text_1"
    >
      <ActivityIndicator size={10} />
      <span className="one-line">{translateText(connecting)}…</span>
    </span>
  );
}
