import { useEffect, useRef, useState } from "react";
import { inBackground, logFailure } from "@/core/debugLog";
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
import { CodePage } from "./card/CodePage";
import { drawCode } from "./card/drawCode";
import styles from "./encryption.module.css";
import type { Verdict } from "./QRCamera";

declare module "@/core/navigation" {
  interface RouteParams {
    EncryptionDetailPage: { otherUserNumber: string };
  }
}

const VERDICT_MS = 2500;
const PIXELS = 600;

const VERDICTS = {
  ok: { icon: "checkmark-circle", text: "ENCRYPTION_MATCHES" },
  error: { icon: "warning", text: "ENCRYPTION_DIFFERS" },
} as const;

function KeyCode({ text }: { text: string }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const context = canvas.current?.getContext("2d");
    if (!context) return;
    context.clearRect(0, 0, PIXELS, PIXELS);
    inBackground("Drawing a code", drawCode(context, text, { x: 0, y: 0, side: PIXELS }));
  }, [text]);
  const label = translateText("ENCRYPTION_CODE");
  return <canvas ref={canvas} width={PIXELS} height={PIXELS} role="img" aria-label={label} />;
}

/** Two people see here that they share one key: by reading numbers out, or by scanning. */
export function EncryptionDetailPage({
  params: { otherUserNumber },
}: ScreenProps<"EncryptionDetailPage">) {
  const leave = useLeave();
  /** Null when there is none. */
  const [key, setKey] = useState<{ digits: string; code: string } | null>();
  const [verdict, setVerdict] = useState<Verdict>();

  useEffect(() => {
    getAndFormatSharedKeyByNumber(otherUserNumber).then(
      ({ keyInDecimal, keyInOriginalForm }) =>
        setKey({ digits: keyInDecimal, code: cryptoService.hexToBytes(keyInOriginalForm) }),
      (error: unknown) => {
        logFailure("Reading the shared key", error);
        setKey(null);
      },
    );
  }, [otherUserNumber]);
  useEffect(() => {
    if (!verdict) return;
    const timer = setTimeout(setVerdict, VERDICT_MS);
    return () => clearTimeout(timer);
  }, [verdict]);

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
          {!shown && key && <KeyCode text={key.code} />}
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
