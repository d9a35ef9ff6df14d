import { type ComponentProps, useState } from "react";
import { translateText } from "@/core/texts";
import { latinDigits } from "@/wire/numbers";
import { classNames } from "../classNames";
import styles from "./NumberBoxes.module.css";

export const NUMBER_LENGTH = 9;
const PLACES = Array.from({ length: NUMBER_LENGTH }, (_, place) => place);

/** Whatever else a typed or pasted number holds is dropped. */
export const digitsOf = (text: string) =>
  latinDigits(text).replace(/\D/g, "").slice(0, NUMBER_LENGTH);

interface NumberBoxesProps extends Omit<ComponentProps<"input">, "value" | "onChange"> {
  value: string;
  onChange?: (digits: string) => void;
}

/** Nine boxes in threes. One unseen field over them takes the typing, always at its end. */
export function NumberBoxes({ value, onChange, className, ...input }: NumberBoxesProps) {
  // What an input method is still writing. It would write all of it again if the field were changed meanwhile.
  const [composed, setComposed] = useState<string>();
  return (
    <div className={classNames(styles.boxes, input.readOnly && styles.fixed, className)}>
      {PLACES.map((place) => (
        <span
          key={place}
          aria-hidden
          className={classNames(styles.box, value[place] && styles.filled)}
        >
          {value[place]}
          {place === value.length && <span className={styles.cursor} />}
        </span>
      ))}
      <input
        inputMode="numeric"
        autoComplete="off"
        autoCorrect="off"
        aria-label={translateText("QUON")}
        {...input}
        value={composed ?? value}
        onChange={({ target, nativeEvent }) => {
          const isComposing = nativeEvent instanceof InputEvent && nativeEvent.isComposing;
          setComposed(isComposing ? target.value : undefined);
          const digits = digitsOf(target.value);
          if (digits !== value) onChange?.(digits);
        }}
        onCompositionEnd={() => setComposed(undefined)}
        onSelect={({ currentTarget: field }) => {
          const { length } = field.value;
          if (field.selectionEnd !== length) field.setSelectionRange(length, length);
        }}
      />
    </div>
  );
}
