import { Screen } from "@/ui/kit/frame/Screen";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import styles from "./OnItsWay.module.css";

/**
 * In place of a screen or a tab whose code has yet to come. It stands on the ground that nearly all
 * have, so that a new page doesn't slide in as a blank one.
 */
export function OnItsWay({ isDark }: { isDark?: boolean }) {
  return (
    <Screen data-theme={isDark ? "dark" : undefined}>
      <div className={styles.sign}>
        <ActivityIndicator size={28} />
      </div>
    </Screen>
  );
}
