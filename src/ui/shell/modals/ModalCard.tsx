import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import type { IconName } from "@/ui/kit/icons/Icon";
import { DialogCard } from "@/ui/kit/layers/Dialog";
import { Scrim } from "@/ui/kit/layers/Layer";
import { Engraving } from "@/ui/kit/marks/Engraving";
import styles from "./modals.module.css";

interface ModalCardProps {
  /** Engraved over the title. */
  icon?: IconName;
  title?: string;
  message?: string;
  buttons?: ReactNode;
  /** In small print, under the buttons. */
  note?: string;
  /** Brings a cross in the corner. */
  onClose?: () => void;
  onPressOutside?: () => void;
  children?: ReactNode;
}

/** The content of a `clear` cover that is a card in the middle of the window. */
export function ModalCard({
  icon,
  note,
  onClose,
  onPressOutside,
  children,
  ...card
}: ModalCardProps) {
  return (
    <div className={styles.centred}>
      <Scrim onPress={onPressOutside} />
      <DialogCard {...card}>
        {icon && <Engraving icon={icon} size={96} className={styles.emblem} />}
        {children}
        {note && <p className={styles.note}>{note}</p>}
        {onClose && (
          <IconButton
            name="close"
            size={18}
            label={translateText("CLOSE")}
            className={styles.cross}
            onClick={onClose}
          />
        )}
      </DialogCard>
    </div>
  );
}
