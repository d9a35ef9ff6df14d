/*
 * Lets the person choose how notifications are delivered, tells why pushes don't arrive, and leads
 * on to the tone and to the message notifications. The push state comes from a hook that starts
 * with the last known one and checks again on mounting, on return to the app and when the lock
 * changes. The delivery waits for the save button: a tap only marks it, and the page is left once
 * the server has accepted it and it is stored.
 */
import { useEffect, useState } from "react";
import { apiService } from "@/api";
import { mayShowChats } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { openSettings } from "@/core/permissions";
import { type TextKey, translateText } from "@/core/texts";
import { chosenTone } from "@/services/device/tones";
import {
  NotificationPermissions,
  PushNotificationService,
} from "@/services/push/pushNotificationService";
import { lastPushState, type PushState, registerForPushes } from "@/services/push/registration";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useLeave } from "@/ui/shell/navigation/place";
import { changeSetting } from "../page/changeSetting";
import { Explanation, SettingPage, useShownRecord } from "../page/SettingPage";
import { pickTone } from "./tone";

declare module "@/core/navigation" {
  interface RouteParams {
    NotificationSetting: { user?: Corvel } | undefined;
  }
}

const DELIVERIES = [
  { type: "instant", text: "INSTANT_NOTIFICATION", note: "INSTANT_DESCRIPTION" },
  { type: "slow", text: "SLOW_NOTIFICATION", note: "SLOW_DESCRIPTION" },
] as const;
/**
 * Taken from the list, so a delivery added there gets its row and its type together. The reading
 * of the stored value in the page knows only "slow" by name and would have to learn the new one
 * too.
 */
type Delivery = (typeof DELIVERIES)[number]["type"];

/** Why a closed app stays silent, for each state in which it does. */
const TROUBLE: Partial<Record<PushState, TextKey>> = {
  refused: "PUSHES_REFUSED",
  uninstalled: "PUSHES_NEED_HOME_SCREEN",
  unreachable: "PUSHES_UNREACHABLE",
  unwanted: "PUSHES_UNWANTED",
};

/**
 * Asked afresh at each tap, since the browser's answer may have changed while the page was open.
 */
const isUnasked = async () =>
  (await PushNotificationService.hasPermissions()) === NotificationPermissions.NOT_DETERMINED;

/** Begins with what is known, or the page's choices would move down under a finger. */
function usePushState() {
  const [state, setState] = useState(lastPushState);
  // The old state stays on screen until the registration resolves, and also when it fails.
  const check = () => inBackground("Checking the pushes", registerForPushes().then(setState));
  useEffect(check, []);
  // The person may come back from the browser's settings with another choice. Behind the lock
  // nothing is checked yet.
  useLocalEvent(EListners.appStateListner, (now) => now === "active" && mayShowChats() && check());
  // The listener above skips its check while chats may not be shown. This one makes up for it as
  // soon as a change of the lock allows them.
  useLocalEvent(EListners.lockChanged, () => mayShowChats() && check());

  // The browser's question can be put only while it is unanswered; after that the way leads
  // through the settings. Once it has been put, the new check removes the row or gives it another
  // reason.
  async function allow(): Promise<void> {
    if (!(await isUnasked())) return openSettings();
    await PushNotificationService.init();
    check();
  }
  return { state, allow };
}

export function NotificationSetting() {
  const user = useShownRecord();
  // Whatever isn't "slow" counts as instant, a missing value included.
  const stored: Delivery = user.nDeliveryType === "slow" ? "slow" : "instant";
  // Another device may change the setting while nothing is chosen here.
  const [chosen = stored, choose] = useState<Delivery>();
  const [isSaving, setSaving] = useState(false);
  const { state, allow } = usePushState();
  // A state without an entry in TROUBLE, or no known state, gives undefined, and the row isn't
  // drawn.
  const trouble = state && TROUBLE[state];
  const leave = useLeave();

  async function save(): Promise<void> {
    // Without a new choice there is nothing to send, and saving just leaves the page.
    if (chosen === stored) return leave?.();
    setSaving(true);
    const isSaved = await changeSetting({
      send: () => apiService.updateUser({ nDeliveryType: chosen }),
      apply: () => corvelService.set({ nDeliveryType: chosen }),
    });
    // A failed save resolves with false instead of rejecting, so the button comes back and the
    // choice stays marked for another try.
    setSaving(false);
    if (isSaved) leave?.();
  }

  // The progress mark takes the button's place, so a second save can't be started while one is
  // running.
  const action = isSaving ? (
    <ActivityIndicator />
  ) : (
    <TextButton onClick={save}>{translateText("SAVE")}</TextButton>
  );
  // Of the troubles only "refused" can be answered with a tap, so only then is the row enabled and
  // offers to allow pushes. For the others the note is all there is.
  return (
    <SettingPage title="NOTIFICATION" icon="Notification" action={action}>
      {trouble && (
        <Block note={translateText(trouble)}>
          <SettingListItem
            text={translateText("PUSHES_DONT_ARRIVE")}
            value={state === "refused" && translateText("ENABLE")}
            DontShowArrow={state !== "refused"}
            disabled={state !== "refused"}
            onClick={allow}
          />
        </Block>
      )}
      {DELIVERIES.map(({ type, text, note }) => (
        <Block key={type} note={translateText(note)}>
          <SettingListItem
            text={translateText(text)}
            aria-pressed={type === chosen}
            showAdded={type === chosen}
            DontShowArrow
            onClick={() => choose(type)}
          />
        </Block>
      ))}
      <Block>
        <SettingListItem
          text={translateText("NOTIFICATION_TONE")}
          value={chosenTone()?.title}
          onClick={pickTone}
        />
        <SettingListItem
          text={translateText("MESSAGE_NOTIFICATIONS")}
          onClick={() => navigationEmit({ type: "navigate", routeName: Screens.notifications })}
        />
      </Block>
      <Explanation of={[{ title: "BROWSER_DECIDES", text: "BROWSER_DECIDES_TEXT" }]} />
    </SettingPage>
  );
}
