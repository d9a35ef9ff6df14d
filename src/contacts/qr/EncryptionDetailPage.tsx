/*
 * Shows the key shared with one person as a code and as groups of digits, and opens the camera to
 * compare it with the other phone. The key is read once for each number and kept in state, where
 * undefined means still reading and null means that reading failed. A scan reports back through
 * `setVerdict`, and the verdict then takes the place of the code until a timer clears it.
 */
import { useEffect, useState } from "react";
import { logFailure } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { getAndFormatSharedKeyByNumber } from "@/messaging/keys/verification";
import { cryptoService } from "@/transport";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { formatNumber } from "@/wire/numbers";
import { CodeCanvas } from "./card/CodeCanvas";
import { CodePage } from "./card/CodePage";
import styles from "./encryption.module.css";
import type { Verdict } from "./QRCamera";

declare module "@/core/navigation" {
  interface RouteParams {
    EncryptionDetailPage: { otherUserNumber: string };
  }
}

/**
 * How long a verdict covers the code, in milliseconds; the scan button is disabled for the same
 * time.
 */
const VERDICT_MS = 2500;

/**
 * The keys are the values of `Verdict`, so a verdict can be looked up directly. `as const` keeps
 * the icon and text names as literals rather than plain strings.
 */
const VERDICTS = {
  ok: { icon: "checkmark-circle", text: "ENCRYPTION_MATCHES" },
  error: { icon: "warning", text: "ENCRYPTION_DIFFERS" },
} as const;

/** Two people see here that they share one key: by reading numbers out, or by scanning. */
export function EncryptionDetailPage({
  params: { otherUserNumber },
}: ScreenProps<"EncryptionDetailPage">) {
  const leave = useLeave();
  /** Null when the two people share no key. */
  const [key, setKey] = useState<{ digits: string; code: string } | null>();
  // Undefined while there is nothing to report, and then the code is shown.
  const [verdict, setVerdict] = useState<Verdict>();

  useEffect(() => {
    // One key is kept in two forms: the digits, split at spaces for reading out, and the bytes
    // made from the hex form, which the canvas draws as a code.
    getAndFormatSharedKeyByNumber(otherUserNumber).then(
      ({ keyInDecimal, keyInOriginalForm }) =>
        setKey({ digits: keyInDecimal, code: cryptoService.hexToBytes(keyInOriginalForm) }),
      (error: unknown) => {
        logFailure("Reading the shared key", error);
        // Null rather than undefined, so that the page says there is no key yet instead of staying
        // blank as it does while reading. Every failed read ends here, whatever its cause; the log
        // keeps the error.
        setKey(null);
      },
    );
  }, [otherUserNumber]);
  useEffect(() => {
    if (!verdict) return;
    // The timer calls `setVerdict` without an argument, which sets undefined and brings the code
    // back.
    const timer = setTimeout(setVerdict, VERDICT_MS);
    // Stops the timer when the page goes or the verdict changes, so an old timer can't cut a newer
    // verdict short.
    return () => clearTimeout(timer);
  }, [verdict]);

  // With these params the camera checks a key instead of following invitations. It leaves its own
  // screen first and then calls `onVerifySuccess`, with "error" as well as with "ok", despite the
  // name.
  const scan = () =>
    navigationEmit({
      type: "navigate",
      routeName: Screens.QrCamera,
      params: { otherUserNumber, onVerifySuccess: setVerdict },
    });

  const shown = verdict && VERDICTS[verdict];
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("ENCRYPTION_PAGE")} onBack={leave} />
      <CodePage>
        <div className={styles.disc} role="status" data-verdict={verdict}>
          {shown && (
            <>
              <Icon name={shown.icon} size={96} />
              <b>{translateText(shown.text)}</b>
            </>
          )}
          {!shown && key && (
            <CodeCanvas text={key.code} aria-label={translateText("ENCRYPTION_CODE")} />
          )}
        </div>
        {key === null && <p>{translateText("NO_KEY_YET")}</p>}
        {key && (
          <>
            <ol className={styles.digits} data-testid="keyDigits">
              {key.digits.split(" ").map((group, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: groups may repeat, and never move
                <li key={place}>{group}</li>
              ))}
            </ol>
            <p>{translateText("FRIEND_ENCRYPTION_DESCRIPTION", formatNumber(otherUserNumber))}</p>
            <AppButton
              iconName="Scan-01"
              disabled={Boolean(verdict)}
              className={styles.scan}
              onClick={scan}
            >
              {translateText("SCAN")}
            </AppButton>
          </>
        )}
      </CodePage>
    </Screen>
  );
}
