import { use } from "react";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import styles from "./OnItsWay.module.css";
import { PlaceContext } from "./placeContext";

/** In place of what has no ground of its own. */
export function ComingSign() {
  return (
    <div className={styles.sign}>
      <ActivityIndicator size={28} />
    </div>
  );
}

/**
 * In place of a page whose code has yet to come. It stands on the ground that nearly all have, so
 * that a new page doesn't slide in as a blank one. Whoever waits too long can go back.
 */
export function OnItsWay({ isDark }: { isDark?: boolean }) {
  const { leave } = use(PlaceContext);
  return (
    <Screen data-theme={isDark ? "dark" : undefined}>
      <SettingHeaderComponent hideBorder onBack={leave} className={styles.header} />
      <ComingSign />
    </Screen>
  );
}
