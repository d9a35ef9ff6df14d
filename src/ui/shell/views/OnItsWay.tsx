import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import styles from "./OnItsWay.module.css";

/** In place of a screen or a tab whose code a slow line has yet to bring. */
export function OnItsWay() {
  return (
    <div className={styles.sign}>
      <ActivityIndicator size={28} />
    </div>
  );
}
