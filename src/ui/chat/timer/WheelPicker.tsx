import { type KeyboardEvent, useId, useLayoutEffect, useRef, useState } from "react";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import styles from "./timer.module.css";

/** Measured, since it follows the size of the type. */
const rowHeightOf = (wheel: HTMLElement) => wheel.firstElementChild?.clientHeight || 1;

function showRow(wheel: HTMLElement | null, index: number): void {
  wheel?.scrollTo({ top: index * rowHeightOf(wheel) });
}

const KEY_STEPS: Record<string, number> = {
  ArrowUp: -1,
  ArrowDown: 1,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
};

export interface WheelItem {
  text: string;
  value: number;
}

interface WheelProps {
  label: string;
  data: readonly WheelItem[];
  selectedValue: number;
  onValueChange(value: number): void;
  /** Enter was pressed on the wheel. */
  onSubmit(): void;
}

/** A wheel that snaps to its rows. It turns by finger, mouse wheel, arrow keys and a tap on a row. */
export function WheelPicker({ label, data, selectedValue, onValueChange, onSubmit }: WheelProps) {
  const id = useId();
  const wheel = useRef<HTMLDivElement>(null);
  const selected = data.findIndex(({ value }) => value === selectedValue);
  const [first] = useState(selected);

  useLayoutEffect(() => {
    showRow(wheel.current, first);
  }, [first]);

  function report(index: number): void {
    const row = data[index];
    if (row) onValueChange(row.value);
  }

  /** Without gliding, or a quick press on the button would take a row on the way. */
  function turnTo(index: number): void {
    report(index);
    showRow(wheel.current, index);
  }

  function onKeyDown(event: KeyboardEvent): void {
    const step = KEY_STEPS[event.key];
    if (!step && event.key !== "Enter") return;
    event.preventDefault();
    if (step) turnTo(Math.min(Math.max(selected + step, 0), data.length - 1));
    else onSubmit();
  }

  return (
    <div {...marksFocus} className={styles.band}>
      <div
        ref={wheel}
        role="listbox"
        tabIndex={0}
        aria-label={label}
        aria-activedescendant={selected < 0 ? undefined : `${id}-${selected}`}
        className={styles.wheel}
        onKeyDown={onKeyDown}
        onScroll={({ currentTarget }) =>
          report(Math.round(currentTarget.scrollTop / rowHeightOf(currentTarget)))
        }
      >
        {data.map(({ text, value }, index) => (
          <button
            key={value}
            id={`${id}-${index}`}
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={index === selected}
            className={styles.row}
            onClick={() => turnTo(index)}
          >
            {text}
          </button>
        ))}
      </div>
    </div>
  );
}
