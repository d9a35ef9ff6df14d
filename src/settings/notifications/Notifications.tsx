/*
 * Shows whether messages are announced, with which tone and in which style inside the app, and can
 * reset it all. The switch and the style are read from the account's shown record, the tone from
 * this phone. Changes of the style and the reset go through changeSetting, so they are stored only
 * after the server has accepted them.
 */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { actionSheetshow } from "@/core/commands";
import { type Corvel, corvelService } from "@/core/corvel";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { chosenTone, getAndroidSystemSounds } from "@/services/device/tones";
import { choose } from "@/ui/home/actions/choose";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { wantsToHearOfMessages } from "@/wire/wishes";
import { AccountSwitch } from "../page/AccountSwitch";
import { changeSetting } from "../page/changeSetting";
import { SettingPage, useShownRecord } from "../page/SettingPage";
import { setDoNotDisturb } from "../tab/actions";
import { applyTone, pickTone } from "./tone";

/** As stored, each under the text of the same name in capitals. */
const STYLES = { BANNER: "banner", SOUND_ONLY: "sound_only" } as const;
type Style = keyof typeof STYLES;

/**
 * A missing or unknown value counts as BANNER; only "sound_only" gives the other style.
 */
const styleOf = ({ messageNotificationAlertType }: Corvel): Style =>
  messageNotificationAlertType === STYLES.SOUND_ONLY ? "SOUND_ONLY" : "BANNER";

async function pickStyle(current: Style): Promise<void> {
  const style = await choose(["BANNER", "SOUND_ONLY"], {
    title: translateText("IN_APP_NOTIFICATIONS"),
    current,
  });
  // Nothing was picked, so neither the server nor the store is touched.
  if (!style) return;
  // One object serves the server and the store, so both get the same value. Picking SOUND_ONLY
  // puts "sound_only" in it, which styleOf turns back into SOUND_ONLY for the row.
  const change = { messageNotificationAlertType: STYLES[style] };
  await changeSetting({
    send: () => apiService.updateUser(change),
    apply: () => corvelService.set(change),
  });
}

async function reset(): Promise<void> {
  // The first sound of the list serves as the default. If the list is empty, applyTone gets
  // undefined and the tone stays, while the other settings are still reset.
  const [first] = getAndroidSystemSounds();
  const settings = {
    enableMessageNotification: true,
    enableCallNotifications: true,
    callNotificationSound: "_BUNDLE_",
    messageNotificationAlertType: STYLES.BANNER,
    nDeliveryType: "instant",
  };
  const isDone = await changeSetting({
    send: () => apiService.updateUser(settings),
    // Runs only after the server has taken the settings. The tone isn't among them, because
    // applyTone stores it here and reports its new name itself. The call sound is removed for this
    // account's number only.
    async apply() {
      await corvelService.set(settings);
      prefs.ownCallSound.of(currentUserNumber()).remove();
      await applyTone(first);
    },
  });
  // Said only on success, as changeSetting deals with a failure itself.
  if (isDone) alertService.show(translateText("YOUR_NOTIFICATION_SETTINGS_ARE_RESET"));
}

function askToReset(): void {
  actionSheetshow({
    isOpen: true,
    options: [{ text: translateText("RESET_NOTIFICATIONS") }, { text: translateText("CANCEL") }],
    destructiveButtonIndex: 0,
    cancelButtonIndex: 1,
    // The indexes count the options above: 0 resets, and 1 or no choice does nothing. Putting the
    // options in another order means changing all three places that use them.
    buttonIndex: (index) => void (index === 0 && reset()),
  });
}

export function Notifications() {
  const user = useShownRecord();
  const isOn = wantsToHearOfMessages(user);
  return (
    <SettingPage title="NOTIFICATION">
      <Block title={translateText("MESSAGE_NOTIFICATIONS")}>
        <AccountSwitch
          text={translateText("SHOW_NOTIFICATIONS")}
          isOn={isOn}
          change={(shows) => setDoNotDisturb(!shows)}
        />
        {isOn && (
          <SettingListItem
            text={translateText("SOUND")}
            value={chosenTone()?.title}
            onClick={pickTone}
          />
        )}
      </Block>
      <Block>
        <SettingListItem
          text={translateText("IN_APP_NOTIFICATIONS")}
          detail={translateText(styleOf(user))}
          onClick={() => pickStyle(styleOf(user))}
        />
      </Block>
      <Block note={translateText("RESET_NOTIFICATION_SETTINGS_MESSAGE")}>
        <SettingListItem
          text={translateText("RESET_NOTIFICATION_SETTINGS")}
          destructive
          DontShowArrow
          onClick={askToReset}
        />
      </Block>
    </SettingPage>
  );
}
