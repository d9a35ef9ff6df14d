/** The small rows that work out for themselves what they show. */

import { useRef, useState } from "react";
import { useTouchID } from "@/account/lock/useTouchID";
import { useSwitchPanel } from "@/account/switch/useSwitchPanel";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { redirectToStore } from "@/services/session/restart";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useFocusEffect } from "@/ui/shell/navigation/place";
import { APP_BUILD, APP_VERSION } from "@/wire/version";
import styles from "./settings.module.css";

/**
 * In these environments the version line leaves the name out; in any other it adds it after the
 * build.
 */
const PUBLIC_ENVIRONMENTS = ["prodURL", "ru", "chinaRegion"];
const PRESSES_FOR_DIAGNOSTIC = 7;

/**
 * Any supported type but "FaceID", an unknown one too, is shown as a fingerprint. Both forms open
 * the same screen.
 */
export function TouchIdSettingItem() {
  const isFace = useTouchID().touchIdData.supportedType === "FaceID";
  return (
    <SettingListItem
      iconName={isFace ? "FaceID" : "Fingerprint"}
      text={translateText(isFace ? "FACE_ID" : "TOUCH_ID")}
      onClick={() => navigationEmit({ type: "navigate", routeName: Screens.TouchIDSetting })}
    />
  );
}

export function VersionUpdateSettingsButton() {
  // A text that doesn't begin with a number parses to NaN, which becomes 0, so an unset preference
  // announces no release.
  const announced = Number.parseInt(prefs.YARVO_APP_VERSION_ANDROID.get(), 10) || 0;
  const [isHere, setHere] = useState(false);
  // Asked anew whenever the tab is back in front. The answer comes later, so the row may appear
  // after the others.
  useFocusEffect(() => {
    inBackground("Looking for a newer release", device.screen.isNextReleaseHere().then(setHere));
  });
  // Either sign is enough: the device reports a release, or the announced number is above the
  // running build. With build 120, an announced 121 shows the row and 120 doesn't.
  if (!isHere && announced <= Number(APP_BUILD)) return null;
  return (
    <Block>
      <SettingListItem
        iconName="sync"
        text={translateText("NEW_VERSION_AVAILABLE")}
        onClick={redirectToStore}
      />
    </Block>
  );
}

export function SwitchAccountItem() {
  const { unseen, open } = useSwitchPanel("SlideUpPanel");
  return (
    <SettingListItem
      iconName="Switch"
      text={translateText("SWITCH_ACCOUNT")}
      showRedDot={unseen > 0}
      forceShowRedDot
      onClick={open}
    />
  );
}

/** Pressed often enough in a row, it opens the connection test. */
export function VersionLine() {
  // Kept in a ref, since counting changes nothing on the screen and needs no redraw.
  const presses = useRef(0);
  // Presses from before leaving the tab don't count: after five and a return, seven more are
  // needed.
  useFocusEffect(() => {
    presses.current = 0;
  });

  function count(): void {
    // The count runs from 1 to 6, and the seventh press wraps it to 0. That opens the test and at
    // the same time begins the next round.
    presses.current = (presses.current + 1) % PRESSES_FOR_DIAGNOSTIC;
    if (presses.current === 0) navigationEmit({ type: "push", routeName: Screens.Ping });
  }

  const { isDev } = globalState;
  const environment = PUBLIC_ENVIRONMENTS.includes(isDev) ? "" : ` ${isDev}`;
  return (
    <button type="button" className={styles.version} onClick={count}>
      {`${translateText("APP_VERSION")} ${APP_VERSION}(${APP_BUILD}*${environment})`}
    </button>
  );
}
