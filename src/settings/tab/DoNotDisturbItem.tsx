/*
 * Draws the do-not-disturb switch and, before turning it on, asks for confirmation unless a
 * preference of the account hides that question. The switch shows the opposite of the record's
 * wish to hear of messages.
 */
import { currentUserNumber } from "@/core/account";
import { askModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { wantsToHearOfMessages } from "@/wire/wishes";
import { AccountSwitch } from "../page/AccountSwitch";
import { useShownRecord } from "../page/SettingPage";
import { setDoNotDisturb } from "./actions";

async function change(isWanted: boolean): Promise<void> {
  const hideQuestion = prefs.HIDE_DO_NOT_DISTURB_CONFIRMATION_MODAL.of(currentUserNumber());
  // Turning it off never asks. A question answered with no ends here, before anything is sent.
  const isToBeAsked = isWanted && !hideQuestion.get();
  if (isToBeAsked && !(await askModal("DoNotDisturbModal", "callback", {}))) return;
  await setDoNotDisturb(isWanted);
}

export function DoNotDisturbItem() {
  const user = useShownRecord();
  return (
    <AccountSwitch
      iconName="DND"
      text={translateText("DO_NOT_DISTURB")}
      isOn={!wantsToHearOfMessages(user)}
      change={change}
    />
  );
}
