import { type KeyboardEvent, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import styles from "./timer.module.css";

/** Measured, since it follows the size of the type. */
const rowHeightOf = (wheel: HTMLElement) => wheel.firstElementChild?.clientHeight || 1;

function showRow(wheel: HTMLElement | null, index: number): void {
  wheel?.scrollTo({ top: index * rowHeightOf(wheel) });
}

/** A wheel that hasn't moved for so long rests. */
const REST_MS = 500;

const KEY_STEPS: Record<string, number> = {
  ArrowUp: -1,
  ArrowDown: 1,
  PageUp: -3,
  PageDown: 3,
  // The browser would scroll on.
  " ": 0,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
};

export interface WheelItem {
  text: string;
  value: number;
}

interface WheelProps {
  /** Followed by "-" and its value, it is the id of a row. */
  id: string;
  label: string;
  data: readonly WheelItem[];
  selectedValue: number;
  onValueChange(value: number): void;
  /** Enter was pressed on the wheel. */
  onSubmit(): void;
}

/**
 * A wheel that snaps to its rows. It turns by finger, mouse wheel, arrow keys and a tap on a row. A screen reader scrolls
 * to whatever it reads, which chooses nothing: then the wheel turns back.
 */
export function WheelPicker({ id, label, data, selectedValue, ...on }: WheelProps) {
  const wheel = useRef<HTMLDivElement>(null);
  const isTurnedByHand = useRef(false);
  const resting = useRef(0);
  const selected = data.findIndex(({ value }) => value === selectedValue);
  const [first] = useState(selected);

  useLayoutEffect(() => {
    showRow(wheel.current, first);
    return () => clearTimeout(resting.current);
  }, [first]);

  const onRest = useEffectEvent(() => {
    if (!isTurnedByHand.current) showRow(wheel.current, selected);
    isTurnedByHand.current = false;
  });

  function report(index: number): void {
    const row = data[index];
    if (row) on.onValueChange(row.value);
  }

  /** Without gliding, or a quick press on the button would take a row on the way. */
  function turnTo(index: number): void {
    report(index);
    showRow(wheel.current, index);
  }

  function onKeyDown(event: KeyboardEvent): void {
    const step = KEY_STEPS[event.key];
    if (step === undefined && event.key !== "Enter") return;
    event.preventDefault();
    if (step === undefined) on.onSubmit();
    else turnTo(Math.min(Math.max(selected + step, 0), data.length - 1));
  }

  function noteHand(): void {
    isTurnedByHand.current = true;
  }

  function onScroll(): void {
    const { current: box } = wheel;
    if (box && isTurnedByHand.current) report(Math.round(box.scrollTop / rowHeightOf(box)));
    clearTimeout(resting.current);
    resting.current = window.setTimeout(() => onRest(), REST_MS);
  }

  return (
    <div {...marksFocus} className={styles.band}>
      <div
        ref={wheel}
        role="listbox"
        tabIndex={0}
        aria-label={label}
        aria-activedescendant={selected < 0 ? undefined : `${id}-${selectedValue}`}
        className={styles.wheel}
        onKeyDown={onKeyDown}
        onTouchMove={noteHand}
        onWheel={noteHand}
        onScroll={onScroll}
      >
        {data.map(({ text, value }, index) => (
          <button
            key={value}
            id={`${id}-${value}`}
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
