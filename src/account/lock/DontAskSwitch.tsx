import { globalState } from "@/core/globalState";
import { durationText, translateText } from "@/core/texts";
import { getDontAskChoice, setDontAskChoice } from "@/services/security/skipWindow";
import { SwitchComponent } from "@/ui/kit/fields/SwitchComponent";
import styles from "./PinPanel.module.css";

function offer(): string {
  const hours = globalState.disablePinDuration / 60;
  const duration = hours > 24 ? durationText(hours / 24, "day") : durationText(hours, "hour");
  return translateText("DONT_ASK_PIN_FOR_3_HOURS", duration);
}

/** The choice takes effect with the next PIN that is accepted. */
export function DontAskSwitch() {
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
        defaultValue={getDontAskChoice()}
        callback={setDontAskChoice}
        data-testid="defaultPinInnerComponent_View_7"
      />
    </div>
  );
}
