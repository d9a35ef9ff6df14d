import { useState } from "react";
import { isConcealing } from "@/core/appLock";
import type { Corvel } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { closeSkipWindow, openSkipWindow, setDontAskChoice } from "@/services/security/skipWindow";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import { SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import styles from "./settings.module.css";

function Durations() {
  const [hours, setHours] = useState(() => prefs.disablePinDuration.get());

  function choose(chosen: number): void {
    prefs.disablePinDuration.set(chosen);
    setHours(chosen);
  }

  return (
    <div role="radiogroup" aria-label={translateText("DONT_ASK_PIN")} className={styles.durations}>
      {globalState.pinDisabledDuration.map(({ durationText, durationHours }) => (
        <label key={durationHours} {...marksFocus}>
          {durationText}
          <input
            type="radio"
            name="disablePinDuration"
            className="unseen"
            checked={durationHours === hours}
            onChange={() => choose(durationHours)}
          />
          <AnimatedRadioButton isSelected={durationHours === hours} />
        </label>
      ))}
      {hours * 60 !== globalState.disablePinDuration && (
        <p role="status">{translateText("APPLIES_FROM_NEXT_START")}</p>
      )}
    </div>
  );
}

export function PinDisableComponent({ user }: { user: Corvel }) {
  if (isConcealing()) return null;
  const isOn = Boolean(user.pinDisabled);

  function toggle(wanted: boolean): void {
    setDontAskChoice(wanted);
    inBackground("Saving the skip window", wanted ? openSkipWindow() : closeSkipWindow());
  }

  return (
    <>
      <SettingSwitch
        iconName="DontAskPIN"
        text={translateText("DONT_ASK_PIN")}
        controlled
        defaultValue={isOn}
        callback={toggle}
      />
      {isOn && <Durations />}
    </>
  );
}
