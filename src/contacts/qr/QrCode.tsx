/*
 * Shows the user's own code on a card, with a way to the card with a picture and a way to replace
 * the code. `useOwnLink` supplies the link, and both of these wait until there is one. The time of
 * the next reset is worked out from the user's own record on each render and handed to
 * `ResetButton`, which shows either a countdown or the button.
 */
import { useState } from "react";
import { useOwnRecord } from "@/core/corvel";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { attempt } from "@/ui/kit/attempt";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useCountdown } from "@/ui/kit/useCountdown";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { openQrCamera } from "../add/ways";
import { CodePage } from "./card/CodePage";
import { OwnCard } from "./card/OwnCard";
import { resetLink, resetTimeOf } from "./ownLink";
import styles from "./qr.module.css";
import { useOwnLink } from "./useOwnLink";

declare module "@/core/navigation" {
  interface RouteParams {
    /** From the home screen the way leads on to the camera, else the card can be saved. */
    QrCode: { isFromHomeScreen?: boolean } | undefined;
  }
}

/**
 * Offers a new code once `resetTime` is reached; until then the remaining time stands in place of
 * the button.
 */
function ResetButton({ resetTime }: { resetTime: number }) {
  const timeLeft = useCountdown(resetTime);
  const [isAsking, setAsking] = useState(false);

  async function reset(): Promise<void> {
    // Disables the button until the attempt is over, so that a second tap can't start another
    // reset meanwhile.
    setAsking(true);
    await attempt("Replacing the QR code", resetLink);
    setAsking(false);
  }

  // `timeLeft` is falsy when there is nothing left to wait for, and only then does the button
  // appear.
  if (timeLeft) {
    return (
      <p role="timer" className={styles.countdown}>
        {translateText("NEW_QR_CODE_IN", timeLeft)}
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
  // Without a link the header button and the reset are left out, while the card is still rendered
  // and is given `failure` to show.
  const { link, failure } = useOwnLink();
  const leave = useLeave();
  // Children of `OwnCard` stand in place of "Save". When `isFromHomeScreen` is set they lead on to
  // the camera; without params, or with the flag unset, the expression is falsy and "Save" stays.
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
        <OwnCard link={link} failure={failure} top={{ title: "Yarvo" }} fileName="Yarvo_QR">
          {params?.isFromHomeScreen && (
            <div className={styles.onward}>
              <AppButton variant="soft" iconName="Scan-01" onClick={openQrCamera}>
                {translateText("ADD_CONTACT_BY_QR_SCAN")}
              </AppButton>
              <small>{translateText("TO_ADD_A_CONTACT")}</small>
            </div>
          )}
        </OwnCard>
        {link && <ResetButton resetTime={resetTimeOf(user)} />}
      </CodePage>
    </Screen>
  );
}
