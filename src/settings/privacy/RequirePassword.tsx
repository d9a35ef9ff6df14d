/*
 * Switches on or off whether the app asks for the password to unlock. Each direction needs its own
 * proof first: switching on goes through the ChangePinAlert dialog, switching off through the PIN.
 * Both end in `save`, and the switch follows the shown record.
 */
import { askForPin } from "@/account/ownerHere/askForPin";
import { apiService } from "@/api";
import { corvelService } from "@/core/corvel";
import { emitModalData } from "@/core/modals";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { isOn } from "@/wire/json";
import { AccountSwitch } from "../page/AccountSwitch";
import { changeSetting } from "../page/changeSetting";
import { SettingPage, useShownRecord } from "../page/SettingPage";

/**
 * The server calls the setting `askPassKey`, the own record `isPassCodeEnabled`. The result tells
 * `switchOff` whether it may go back.
 */
function save(isPassCodeEnabled: boolean): Promise<boolean> {
  return changeSetting({
    send: () => apiService.updateUser({ askPassKey: isPassCodeEnabled }),
    apply: () => corvelService.set({ isPassCodeEnabled }),
  });
}

async function switchOff(): Promise<void> {
  if (await save(false)) navigationEmit({ type: "goback" });
}

/** Whoever can't type the password would shut the owner out: a borrower, or the owner who has forgotten it. */
function switchOn(): void {
  emitModalData("ChangePinAlert", true, {
    reason: "REQUIRE_PASSWORD_DESCRIPTION",
    callBack(result) {
      // Closes the dialog whatever the result, but only "ok" goes on to save.
      emitModalData("ChangePinAlert", false);
      if (result === "ok") void save(true);
    },
  });
}

/**
 * Doesn't wait for the save, so a resolved promise here doesn't mean that the setting has changed.
 */
async function change(isWanted: boolean): Promise<void> {
  if (isWanted) switchOn();
  else askForPin(() => void switchOff());
}

export function RequirePassword() {
  const { isPassCodeEnabled } = useShownRecord();
  return (
    <SettingPage title="REQUIRE_PASSWORD_TITLE" icon="RequirePassword">
      <Block note={translateText("REQUIRE_PASSWORD_DESCRIPTION")}>
        <AccountSwitch
          text={translateText("PASSWORD_REQUIRED_TO_UNLOCK")}
          isOn={isOn(isPassCodeEnabled)}
          change={change}
        />
      </Block>
    </SettingPage>
  );
}
