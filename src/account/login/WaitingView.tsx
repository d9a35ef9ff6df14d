import { translateText } from "@/core/texts";
import { Screen } from "@/ui/kit/frame/Screen";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import styles from "./login.module.css";

/** What shows while the server is asked about a remembered account. */
export function WaitingView() {
  return (
    <Screen background="plain" data-testid="initSelection_View_4">
      <div className={styles.waiting} data-testid="initSelection_SafeAreaView_1">
        <span data-testid="initSelection_ActivityIndicator_1">
          <ActivityIndicator size={40} />
        </span>
        <p className="secondary">{translateText("INITIALIZING")}</p>
      </div>
    </Screen>
  );
}
