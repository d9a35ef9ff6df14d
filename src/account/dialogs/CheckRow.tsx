/*
 * Draws a labelled tick row that keeps no state of its own: the owner passes `isOn`, hears the
 * wanted value through `onChange`, and the row changes once that value comes back.
 */
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import styles from "./dialogs.module.css";

interface CheckRowProps {
  label: string;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
}

export function CheckRow({ label, isOn, onChange }: CheckRowProps) {
  return (
    <label {...marksFocus} className={styles.check}>
      <AnimatedRadioButton isSelected={isOn} />
      {label}
      <input type="checkbox" checked={isOn} onChange={(event) => onChange(event.target.checked)} />
    </label>
  );
}
