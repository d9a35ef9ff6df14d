/*
 * Lists numbers as buttons and marks the chosen one. A tap moves the mark here and tells the
 * opener at once, while going back is reported separately through `callBack`. Several numbers can
 * thus be tapped in turn before the modal goes, and the last one reported is the marked one.
 */
import { useState } from "react";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { formatNumber } from "@/wire/numbers";
import styles from "./numbers.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    YarvoNumbers: {
      /**
       * Must hold no duplicates, because each number is also its row's React key.
       */
      yarvoNumbers: readonly string[];
      /** The number that is marked at first. */
      selectedNumber?: string;
      /**
       * Called on every tap, even on the number that is already marked.
       */
      selectedNumberCallBack(number: string): void;
      callBack(): void;
    };
  }
}

/** Offers numbers to choose one's Quon from. The opener closes the modal. */
export function YarvoNumbersModal(props: PropsOfModal<"YarvoNumbers">) {
  // The prop gives just the first mark; a later change to it moves nothing. If undefined, no row
  // is marked until the first tap.
  const [selected, setSelected] = useState(props.selectedNumber);

  function choose(number: string): void {
    setSelected(number);
    props.selectedNumberCallBack(number);
  }

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("SELECT_DIFFERENT_YARVO")}
        onBack={() => props.callBack()}
      />
      <ScrollArea>
        {props.yarvoNumbers.map((number) => (
          <button
            key={number}
            type="button"
            aria-pressed={number === selected}
            className={`${styles.number} pressable`}
            onClick={() => choose(number)}
          >
            <span className="grow quon">{formatNumber(number)}</span>
            <AnimatedRadioButton isSelected={number === selected} />
          </button>
        ))}
      </ScrollArea>
    </Screen>
  );
}
