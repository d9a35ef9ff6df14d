/*
 * Covers the app with a page about the missing network, tied to the flag `showedStealthCover`. Its
 * button runs `onTryAgain`, and the page shows an attempt as under way whether it was started by
 * that button or is reported by the shared `isReaching`.
 */
import { useStore } from "@/core/createStore";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { Logo } from "@/ui/kit/marks/Brand";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useBusy } from "@/ui/kit/useBusy";
import { LockCover } from "../lock/LockCover";
import styles from "./overlays.module.css";
import { isReaching, onTryAgain } from "./stealthCheck";

function NoNetworkView() {
  const [isTrying, whileTrying] = useBusy();
  // The store has to come first: after `isTrying ||` the hook would be skipped during an attempt,
  // and React needs the same hooks on each render.
  const isConnecting = useStore(isReaching) || isTrying;
  // The live region lets a screen reader announce the title when it changes.
  return (
    <Screen background="lock" className={styles.page}>
      <Logo size={54} className={styles.logo} />
      <div className={styles.middle}>
        <Engraving icon="offline" size={104} />
        <div aria-live="polite">
          <h1>{translateText(isConnecting ? "CONNECTING" : "NO_NETWORK_TITLE")}</h1>
          <p>{translateText("NO_NETWORK_DESCRIPTINO")}</p>
        </div>
        <AppButton showLoader={isConnecting} onClick={() => void whileTrying(onTryAgain)}>
          {translateText("TRY_AGAIN")}
        </AppButton>
      </div>
      <small className={styles.footer}>{translateText("NO_NETWORK_FOOTER")}</small>
    </Screen>
  );
}

export function StealthWipeoutOverlay() {
  return (
    <LockCover
      flag="showedStealthCover"
      label={translateText("NO_NETWORK_TITLE")}
      data-testid="stealthCover"
    >
      <NoNetworkView />
    </LockCover>
  );
}
