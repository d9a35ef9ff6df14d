import { translateText } from "@/core/texts";
import { Screen } from "@/ui/kit/frame/Screen";
import { Logo } from "@/ui/kit/marks/Brand";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import styles from "./login.module.css";

/**
 * What shows while the server is asked about a remembered account. It begins as the splash, since a page that is loaded
 * anew may come before or after it, and says what it does once somebody has waited.
 */
export function WaitingView() {
  return (
    <Screen background="plain" data-theme="dark" data-testid="initSelection_View_4">
      <Logo size={88} className={styles.waitingLogo} />
      <div className={styles.waiting} data-testid="initSelection_SafeAreaView_1">
        <span data-testid="initSelection_ActivityIndicator_1">
          <ActivityIndicator size={40} />
        </span>
        <p className="secondary">{translateText("INITIALIZING")}</p>
      </div>
    </Screen>
  );
}
