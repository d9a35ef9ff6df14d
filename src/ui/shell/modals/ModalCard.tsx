import type { ReactNode } from "react";
import { DialogCard } from "@/ui/kit/layers/Dialog";
import { Scrim } from "@/ui/kit/layers/Layer";
import styles from "./modals.module.css";

interface ModalCardProps {
  title?: string;
  message?: string;
  buttons?: ReactNode;
  onPressOutside?: () => void;
  className?: string;
  children?: ReactNode;
}

/** The content of a `clear` cover that is a card in the middle of the window. */
export function ModalCard({ onPressOutside, ...card }: ModalCardProps) {
  return (
    <div className={styles.centred}>
      <Scrim onPress={onPressOutside} />
      <DialogCard {...card} />
    </div>
  );
}
