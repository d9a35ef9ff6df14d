import { type Ref, useImperativeHandle, useState } from "react";
import { formatNumber } from "@/wire/numbers";
import styles from "./RegisteredQuon.module.css";

interface TextComponentProps {
  ref?: Ref<{ _setSelectedNumber(number: string): void }>;
  /** Read when first shown; after that only the handle changes the number. */
  selectedNumber: string | null;
}

/** A Quon in large type. */
export function TextComponent({ ref, selectedNumber }: TextComponentProps) {
  const [number, setNumber] = useState(selectedNumber ?? "");
  useImperativeHandle(ref, () => ({ _setSelectedNumber: setNumber }));
  return (
    <div className={styles.number} data-testid="textComponent_View_1">
      <span data-testid="textComponent_Text_1">{formatNumber(number)}</span>
    </div>
  );
}
