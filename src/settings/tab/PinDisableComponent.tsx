/*
 * Draws the switch for not asking for the PIN and, while it is on, the choice of how long that
 * lasts. Both share one `askFirst`, and what loosens the lock goes through it: turning the switch
 * on, or choosing more hours. Turning it off or choosing fewer hours is saved at once.
 */
import { useState } from "react";
import { currentUserNumber } from "@/core/account";
import { isConcealing, isUnderDecoy } from "@/core/appLock";
import type { Corvel } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { skipHoursOf } from "@/core/state/options";
import { translateText } from "@/core/texts";
import { isPinSkipped, setDontAskChoice, setDontAskHours } from "@/services/security/dontAsk";
import { closeSkipWindow, openSkipWindow } from "@/services/security/skipWindow";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import { SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import { type AskFirst, useAskFirst } from "../page/useAskFirst";
import styles from "./settings.module.css";

function Durations({ askFirst }: { askFirst: AskFirst }) {
  // Read once, when the choices first appear; from then on `save` sets this copy together with the
  // stored hours.
  const [hours, setHours] = useState(() => skipHoursOf(currentUserNumber()));

  // The note about the next start depends on this copy: 4 hours make 240, and the note shows while
  // `globalState.disablePinDuration` is another number.
  function save(chosen: number): void {
    setDontAskHours(chosen);
    setHours(chosen);
  }
  // With 4 hours set, choosing 8 asks first, while choosing 1 is saved directly.
  const choose = (chosen: number) => (chosen > hours ? askFirst(() => save(chosen)) : save(chosen));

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

/**
 * `askFirst` is taken before the early return because React needs the same hooks in the same order
 * at each drawing.
 */
export function PinDisableComponent({ user }: { user: Corvel }) {
  // Whoever holds the open phone could otherwise come back to it, and find it open.
  const askFirst = useAskFirst();
  // After a reverse PIN it is asked for every time.
  if (isConcealing() && !isUnderDecoy()) return null;
  const isOn = isPinSkipped(user);

  // The choice is set before the window is opened or closed, and nobody waits for the window's
  // work.
  function save(wanted: boolean): void {
    setDontAskChoice(wanted);
    inBackground("Saving the skip window", wanted ? openSkipWindow() : closeSkipWindow());
  }
  const toggle = (wanted: boolean) => (wanted ? askFirst(() => save(true)) : save(false));

  return (
    <>
      <SettingSwitch
        iconName="DontAskPIN"
        text={translateText("DONT_ASK_PIN")}
        controlled
        defaultValue={isOn}
        callback={toggle}
      />
      {isOn && <Durations askFirst={askFirst} />}
    </>
  );
}
