import { classNames } from "../classNames";
import { Icon } from "../icons/Icon";
import styles from "./fields.module.css";

interface RadioProps {
  isSelected: boolean;
  className?: string;
}

/** Only the mark: the row around it is the control, and says `aria-pressed` or `aria-checked`. */
export function AnimatedRadioButton({ isSelected, className }: RadioProps) {
  return (
    <Icon
      name={isSelected ? "checkmark-circle" : "circle"}
      size={24}
      className={classNames(styles.radio, isSelected && styles.chosen, className)}
    />
  );
}
