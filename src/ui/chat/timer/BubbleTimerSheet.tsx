/*
 * Lets a person pick the timer of a chat on a wheel in a sheet. The chat's state decides whether
 * the sheet is up and which timer is in force. The picker keeps its own selection until the button
 * or Enter hands it over; then the sheet closes and the change runs on behind it.
 */
import { useId, useState } from "react";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { Sheet } from "@/ui/kit/layers/Sheet";
import { useIsFocused } from "@/ui/shell/navigation/place";
import { useChat, useChatSession } from "../session/context";
import { changeTimer } from "./changeTimer";
import styles from "./timer.module.css";
import { WheelPicker } from "./WheelPicker";

interface PickerProps {
  /** The timer in force. */
  selectedValue: number;
  onPick(seconds: number): void;
}

/** The picker exists only while the sheet is up, so it always starts at the timer in force. */
function TimerPicker({ selectedValue, onPick }: PickerProps) {
  const id = useId();
  // Frozen at the first render, so the button keeps its meaning if the timer changes while the
  // picker is still there.
  const [inForce] = useState(selectedValue);
  const [selection, setSelection] = useState(selectedValue);
  // With 60 in force, a wheel left at 60 offers to turn the timer off and picks 0; turned to 300
  // it sets 300. At 0 there is nothing to turn off.
  const turnsOff = selection !== 0 && selection === inForce;
  const pick = () => onPick(turnsOff ? 0 : selection);

  return (
    <div className={styles.picker}>
      <Icon name="Disappearing-Message-01" size={40} className={styles.sign} />
      <h2>{translateText("DISAPPEARING_MESSAGES")}</h2>
      <p>{translateText("SET_DISAPPEARING_MSG_TIMER")}</p>
      <WheelPicker
        id={id}
        label={translateText("DISAPPEARING_MESSAGES")}
        data={globalState.bubbleTimerOptions}
        selectedValue={selection}
        onValueChange={setSelection}
        onSubmit={pick}
      />
      <AppButton
        variant={turnsOff ? "soft" : "main"}
        aria-describedby={`${id}-${selection}`}
        className={styles.action}
        onClick={pick}
      >
        {translateText(turnsOff ? "TURN_OFF" : "SET")}
      </AppButton>
    </div>
  );
}

export function BubbleTimerSheet() {
  const session = useChatSession();
  const isOpen = useChat((state) => state.isTimerPickerOpen && state.covers === 0);
  const bubbleDuration = useChat((state) => state.bubbleDuration);
  const isFocused = useIsFocused();
  const close = () => session.set({ isTimerPickerOpen: false });

  function pick(seconds: number): void {
    close();
    // Not awaited: `changeTimer` deals with its own failures.
    void changeTimer(session, seconds);
  }

  return (
    <Sheet
      hideCloseButton
      open={isOpen && isFocused}
      label={translateText("DISAPPEARING_MESSAGES")}
      onClose={close}
      onClosed={close}
    >
      <TimerPicker selectedValue={bubbleDuration} onPick={pick} />
      <IconButton
        name="Cross-01"
        label={translateText("CLOSE")}
        className={styles.close}
        onClick={close}
      />
    </Sheet>
  );
}
