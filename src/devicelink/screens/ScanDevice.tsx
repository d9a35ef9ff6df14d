/*
 * Waits on a new device to be linked: a spinner until awaitLink hands over a code, then the steps
 * and the code, and the progress on top once the first sync event comes. A failure clears both the
 * code and the progress and shows an alert. Closing that alert starts the next attempt, so the
 * screen goes round until a link succeeds or the user leaves.
 */
import { useEffect, useState } from "react";
import { CodeCanvas } from "@/contacts/qr/card/CodeCanvas";
import { plainAlerts } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { translateText } from "@/core/texts";
import { awaitLink } from "@/devicelink/newDevice";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useLeave } from "@/ui/shell/navigation/place";
import { LinkProgress } from "./LinkProgress";
import { linkFailureText } from "./linkFailureText";
import styles from "./linking.module.css";

/** A new device shows its code, and opens with the account of the phone that reads it. */
export function ScanDevice() {
  const leave = useLeave();
  const [code, setCode] = useState("");
  const [isSyncing, setSyncing] = useState(false);
  // A change of this number is what reruns the effect below. React first calls what awaitLink
  // returned as the cleanup of the old attempt, and then awaitLink runs anew.
  const [attempts, setAttempts] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a failed link is followed by a new code
  useEffect(() => awaitLink(setCode), [attempts]);
  useLocalEvent(EListners.syncProgress, () => setSyncing(true));
  useLocalEvent(EListners.syncFailed, ({ reason }) => {
    setSyncing(false);
    // An empty code brings the spinner back, so the code of the failed attempt can't be read while
    // the alert is open.
    setCode("");
    // A browser that can't be linked at all would fail again and again behind the alert.
    const tryAgain = () => setAttempts((count) => count + 1);
    plainAlerts.show(linkFailureText(reason), { onClose: tryAgain });
  });

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("LINK_DEVICE")} showText onBack={leave} />
      <ScrollArea tabIndex={0} className={styles.newDevice}>
        {code ? (
          <>
            <div className={styles.instructions}>
              {translateText("STEPS_TO_LINK")
                .split("\n")
                .map((step) => (
                  <p key={step}>{step}</p>
                ))}
            </div>
            <div className={styles.code}>
              <CodeCanvas
                text={code}
                aria-label={translateText("CODE_TO_LINK")}
                data-testid="linkingCode"
                data-code={code}
              />
            </div>
          </>
        ) : (
          <ActivityIndicator size={40} />
        )}
      </ScrollArea>
      {isSyncing && <LinkProgress />}
    </Screen>
  );
}
