/*
 * Lets the owner set, change or remove the decoy PIN. Setting one opens the modal directly, while
 * changing or removing one first asks for the PIN. The switch shows the own record's state, except
 * while concealing, when it shows off and an attempt to set one merely reports a failed request.
 */
import { switchOffDecoyPin } from "@/account/changePin/decoyPin";
import { askForPin } from "@/account/ownerHere/askForPin";
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { useIsConcealing } from "@/core/appLock";
import { useOwnRecord } from "@/core/corvel";
import { emitModalData } from "@/core/modals";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { attempt } from "@/ui/kit/attempt";
import { Block, SettingListItem, SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import { SettingPage } from "../page/SettingPage";
import { offerLockForDecoy } from "./offerLock";

async function endProtection(): Promise<void> {
  // The page is left only after the switch-off has succeeded; a failure skips the navigation and
  // goes to the `attempt` around this function.
  await withMainSpinner(switchOffDecoyPin);
  navigationEmit({ type: "goback" });
}

/** The one that is set goes only for the real PIN: its owner relies on it, and may have lent the open phone. */
export function DecoyPin() {
  const user = useOwnRecord();
  const isConcealing = useIsConcealing();
  // A link may lead here while concealing, which must not give itself away.
  const isOn = Boolean(user.isDecoyPinEnabled) && !isConcealing;
  const title = translateText("DECOY_PIN");
  const wayOut = translateText("DECOY_PIN_STAYS_OPEN", translateText("DONT_ASK_PIN"));
  const note = `${translateText("DECOY_PIN_LIMITS")} ${wayOut}`;

  function choose(): void {
    if (isConcealing) {
      // The general failure text gives no hint that concealment is the reason.
      alertService.show(translateText("REQUEST_FAILED"));
      return;
    }
    const close = () => emitModalData("DecoyPinModal", false);
    emitModalData("DecoyPinModal", true, {
      user,
      closeCallback: close,
      // The modal closes whatever the status, but only "ok" goes on to the lock offer.
      decoyPinCallback({ status }) {
        close();
        if (status === "ok") void offerLockForDecoy();
      },
    });
  }

  async function switchOff(): Promise<void> {
    const message = translateText("DISABLE_DECOY_PIN_ALERT");
    const confirmText = translateText("TURN_DECOY_PIN_OFF");
    // Declining ends here, before the PIN is asked for.
    if (!(await alertService.ask({ title, message, confirmText, style: "destructive" }))) return;
    askForPin(() => void attempt("Switching the decoy PIN off", endProtection, alertFailure));
  }

  function replace(): void {
    askForPin(() => {
      // The current screen is left first, and then the same modal opens as for a first decoy PIN.
      navigationEmit({ type: "goback" });
      choose();
    });
  }

  // The switch's callback ignores any value it is given and decides by `isOn`: on leads to
  // switching off, off leads to the modal.
  return (
    <SettingPage title="DECOY_PIN" icon="decoyPinG" lead="DECOY_PIN_EXPLAINED">
      <Block note={note}>
        <SettingSwitch
          text={title}
          controlled
          defaultValue={isOn}
          callback={() => (isOn ? void switchOff() : choose())}
        />
        {isOn && <SettingListItem text={translateText("CHANGE_DECOY_PIN")} onClick={replace} />}
      </Block>
    </SettingPage>
  );
}
