import { useEffect, useState } from "react";
import { getAccurateTime } from "@/core/clock";
import { useOwnRecord } from "@/core/corvel";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { textWithOwnCode } from "@/services/links/sharing";
import { attempt } from "@/ui/home/actions/attempt";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { formatNumber } from "@/wire/numbers";
import { openQrCamera } from "../add/ways";
import { CodePage } from "./card/CodePage";
import { PassOnButtons, QrCard, useCardPicture } from "./card/QrCard";
import { resetLink, resetTimeOf } from "./ownLink";
import styles from "./qr.module.css";
import { useOwnLink } from "./useOwnLink";

declare module "@/core/navigation" {
  interface RouteParams {
    /** From the home screen the way leads on to the camera, else the card can be saved. */
    QrCode: { isFromHomeScreen?: boolean } | undefined;
  }
}

const SECOND_MS = 1000;

/** Counts down to `time` on the server's clock; 0 from then on. */
function useSecondsUntil(time: number): number {
  const left = () => Math.max(0, Math.ceil((time - getAccurateTime()) / SECOND_MS));
  const [, setSeconds] = useState(left);
  const isAhead = left() > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: `left` follows `time`
  useEffect(() => {
    if (!isAhead) return;
    const timer = setInterval(() => setSeconds(left()), SECOND_MS);
    return () => clearInterval(timer);
  }, [time, isAhead]);
  return left();
}

const clockOf = (seconds: number) =>
  [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, "0")).join(":");

function ResetButton({ resetTime }: { resetTime: number }) {
  const seconds = useSecondsUntil(resetTime);
  const [isAsking, setAsking] = useState(false);

  async function reset(): Promise<void> {
    setAsking(true);
    await attempt("Replacing the QR code", resetLink);
    setAsking(false);
  }

  if (seconds > 0) {
    return (
      <p role="timer" className={styles.countdown}>
        {translateText("NEW_QR_CODE_IN", clockOf(seconds))}
      </p>
    );
  }
  return (
    <TextButton disabled={isAsking} onClick={() => void reset()}>
      {translateText("RESET_QR_CODE")}
    </TextButton>
  );
}

/** One's own code, to be scanned or sent. */
export function QrCode({ params }: ScreenProps<"QrCode">) {
  const user = useOwnRecord();
  const { link, failure } = useOwnLink();
  const quon = formatNumber(user.userNumber ?? "");
  const name = user.userName ?? "";
  const picture = useCardPicture({ link, title: "Yarvo", name, quon });
  const leave = useLeave();
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("QUON_CARD")} showTradeMark onBack={leave}>
        {link && (
          <IconButton
            name="ContactBottom"
            label={translateText("CARD_WITH_PICTURE")}
            onClick={() => emitModalData("numberCardModal", true, {})}
          />
        )}
      </SettingHeaderComponent>
      <CodePage>
        <QrCard
          picture={picture}
          label={translateText("QR_CODE_OF", name, quon)}
          failure={failure}
        />
        <PassOnButtons
          picture={picture}
          fileName={`Yarvo_QR_${user.userNumber}`}
          text={textWithOwnCode(link)}
        >
          {params?.isFromHomeScreen && (
            <div className={styles.onward}>
              <AppButton variant="soft" iconName="Scan-01" onClick={openQrCamera}>
                {translateText("ADD_CONTACT_BY_QR_SCAN")}
              </AppButton>
              <small>{translateText("TO_ADD_A_CONTACT")}</small>
            </div>
          )}
        </PassOnButtons>
        {link && <ResetButton resetTime={resetTimeOf(user)} />}
      </CodePage>
    </Screen>
  );
}
