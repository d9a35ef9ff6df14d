import { useOptimistic, useTransition } from "react";
import { currentUserNumber } from "@/core/account";
import { askModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import { useShownRecord } from "../page/SettingPage";
import { setDoNotDisturb } from "./actions";

/** The switch moves at once, and falls back to the record when the server has answered. */
export function DoNotDisturbItem() {
  const user = useShownRecord();
  const [isOn, showAs] = useOptimistic(!(user.enableMessageNotification ?? true));
  const [, startRequest] = useTransition();

  function send(wanted: boolean): void {
    startRequest(async () => {
      showAs(wanted);
      await setDoNotDisturb(wanted);
    });
  }

  async function askFirst(): Promise<void> {
    if (await askModal("DoNotDisturbModal", "callback", {})) send(true);
  }

  function toggle(wanted: boolean): void {
    const hideQuestion = prefs.HIDE_DO_NOT_DISTURB_CONFIRMATION_MODAL.of(currentUserNumber());
    if (wanted && !hideQuestion.get()) void askFirst();
    else send(wanted);
  }

  return (
    <SettingSwitch
      iconName="DND"
      text={translateText("DO_NOT_DISTURB")}
      controlled
      defaultValue={isOn}
      callback={toggle}
    />
  );
}
