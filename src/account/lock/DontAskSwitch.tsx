/*
 * Offers to skip the PIN for a configured time. The switch keeps no choice of its own here: isOn
 * comes from the parent, and a change goes back through onChange.
 */
import { globalState } from "@/core/globalState";
import { durationText, translateText } from "@/core/texts";
import { SwitchComponent } from "@/ui/kit/fields/SwitchComponent";
import styles from "./PinPanel.module.css";

function offer(): string {
  const hours = globalState.disablePinDuration / 60;
  // The setting is in minutes. 1440 gives 24 hours, which is not above 24 and stays in hours; 2880
  // gives 48 hours and is told as 2 days.
  const duration = hours > 24 ? durationText(hours / 24, "day") : durationText(hours, "hour");
  return translateText("DONT_ASK_PIN_FOR_3_HOURS", duration);
}

interface DontAskSwitchProps {
  isOn: boolean;
  onChange: (isOn: boolean) => void;
}

/** The choice takes effect, and is kept, with the next PIN that is accepted. */
export function DontAskSwitch({ isOn, onChange }: DontAskSwitchProps) {
  return (
    <div className={styles.dontAsk} data-testid="defaultPinInnerComponent_View_5">
      <div className="grow" data-testid="defaultPinInnerComponent_View_6">
        <p data-testid="defaultPinInnerComponent_Text_3">{offer()}</p>
        <small data-testid="defaultPinInnerComponent_Text_4">
          {translateText("CHANGE_TURNOFF")}
        </small>
      </div>
      <SwitchComponent
        label={offer()}
        controlled
        defaultValue={isOn}
        callback={onChange}
        data-testid="defaultPinInnerComponent_View_7"
      />
    </div>
  );
}
