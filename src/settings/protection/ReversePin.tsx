/*
 * Lets the owner switch the reverse PIN on or off. Switching on passes the warnings, a check that
 * a PIN exists, the `askFirst` step and finally a test that the PIN differs from its own reverse.
 * Switching off needs one confirmation. Both start in the same change handler, which turns away a
 * concealing session and a change that is already in effect.
 */
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { ownPin, reversed } from "@/services/security/ownPin";
import { setProtection } from "@/services/security/protections";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { isOn } from "@/wire/json";
import { AccountSwitch } from "../page/AccountSwitch";
import { attemptHere, tellNotSaved } from "../page/changeSetting";
import { Explanation, SettingPage, useShownRecord } from "../page/SettingPage";
import { type AskFirst, useAskFirst } from "../page/useAskFirst";
import { useWarnings } from "../page/Warnings";
import { endProtection } from "./endProtection";

const WARNINGS = [
  {
    heading: "REVERSE_PIN_WARNING",
    texts: ["REVERSE_PIN_ALERT_1_TEXT-1", "REVERSE_PIN_ALERT_1_TEXT-2"],
  },
  {
    heading: "CONFIRMATION",
    texts: ["REVERSE_PIN_ALERT_2_TEXT-1", "REVERSE_PIN_ALERT_2_TEXT-2"],
  },
] as const;

const EXPLANATION = [
  { text: "REVERSE_PIN_TEXT1" },
  { title: "REVERSE_PIN_USAGE", text: "REVERSE_PIN_TEXT2" },
  { title: "IMPORTANT", text: "REVERSE_PIN_TEXT3" },
] as const;

/**
 * Every correct entry of a PIN that reads the same backwards would count as its reverse, and erase
 * everything.
 */
async function offerOtherPin(): Promise<void> {
  const message = translateText("REVERSE_PIN_NEEDS_OTHER_PIN");
  const confirmText = translateText("CHANGE_PIN");
  // Declining leaves the reverse PIN off, since nothing has been saved on this path.
  if (!(await alertService.ask({ noTitle: true, message, confirmText }))) return;
  navigationEmit({
    type: "navigate",
    routeName: Screens.changePinParentNavigator,
    params: { isFromReversePin: true },
  });
}

async function turnOn(): Promise<void> {
  // The PIN is read at the moment of switching on, after `askFirst`, and not carried over from the
  // earlier check.
  const pin = ownPin();
  // A PIN of 1221 reversed is 1221 again, so another one is offered; 1234 becomes 4321, which
  // differs, and the protection is set.
  if (pin === reversed(pin)) await offerOtherPin();
  else await setProtection("isReversePinEnabled", true);
}

/** From then on a slip at the lock may erase everything, which its owner has to know of. */
async function switchOn(askTwice: () => Promise<boolean>, askFirst: AskFirst): Promise<void> {
  // A refused warning stops everything before the PIN is looked at.
  if (!(await askTwice())) return;
  // `askFirst` takes a callback and isn't awaited, so the work in it can outlast the attempt begun
  // in `change` and needs one of its own.
  if (ownPin()) askFirst(() => void attemptHere("Setting the reverse PIN", turnOn));
  else alertService.show(translateText("PLEASE_ENABLE_YOUR_PIN_FIRST", globalState.digitPin));
}

async function switchOff(): Promise<void> {
  const title = translateText("WARNING");
  const message = translateText("REVERSE_PIN_ALERT2");
  const confirmText = translateText("CONFIRM");
  if (await alertService.ask({ title, message, confirmText })) {
    endProtection("isReversePinEnabled");
  }
}

export function ReversePin() {
  // The switch shows this record, while `change` compares with the service's current one, which
  // may be newer than the last render.
  const { isReversePinEnabled } = useShownRecord();
  const warnings = useWarnings(WARNINGS);
  const askFirst = useAskFirst();

  async function change(isEnabled: boolean): Promise<void> {
    // Concealment is checked at the time of the change and before any question, so neither the
    // warnings nor the confirmation appear.
    if (isConcealing()) return tellNotSaved();
    // A change of PIN on the way may have switched the reverse PIN on already.
    if (isEnabled === isOn(corvelService.get().isReversePinEnabled)) return;
    await attemptHere("Setting the reverse PIN", () =>
      isEnabled ? switchOn(warnings.ask, askFirst) : switchOff(),
    );
  }

  return (
    <SettingPage title="REVERSE_PIN_SECURITY" icon="totalWipoutG" lead="REVERSE_PIN_ERASE_FEATURE">
      <Block>
        <AccountSwitch
          text={translateText("REVERSE_PIN_SECURITY")}
          isOn={isOn(isReversePinEnabled)}
          change={change}
        />
      </Block>
      <Explanation of={EXPLANATION} />
      {warnings.element}
    </SettingPage>
  );
}
