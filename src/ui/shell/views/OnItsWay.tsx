import { use } from "react";
import { classNames } from "@/ui/kit/classNames";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Wait } from "@/ui/kit/layers/Spinner";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import styles from "./OnItsWay.module.css";
import { PlaceContext } from "./placeContext";

/** On the ground of a page or a sheet. */
export function ComingSign() {
  return (
    <div className={styles.sign}>
      <ActivityIndicator size={28} />
    </div>
  );
}

/** In place of a cover without a ground of its own, which has no header either. What comes then dims what lies below. */
export function ComingCard() {
  const { leave } = use(PlaceContext);
  return (
    <div className={classNames(styles.sign, styles.card)}>
      <Wait onCancel={leave} />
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
