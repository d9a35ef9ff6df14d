import type { ComponentProps } from "react";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { takingAway } from "@/ui/kit/gestures/doubleTap";
import { formatNumber } from "@/wire/numbers";
import styles from "./person.module.css";

interface PersonWithButtonProps extends ComponentProps<typeof AppButton> {
  user: ComponentProps<typeof FirstCharComponent>["user"] & {
    userNumber: string;
    /** Despite its name, false for a contact who hides the number. */
    hideQuon?: boolean;
  };
  /** Empty when only the number is known. */
  name: string;
  onClick(): unknown;
}

/** Somebody on a list, and the button that takes them off it. */
export function PersonWithButton({ user, name, onClick, ...button }: PersonWithButtonProps) {
  const isNumberShown = !name || user.hideQuon !== false;
  return (
    <div className={styles.person}>
      <FirstCharComponent user={user} size={45} />
      <div className={styles.words}>
        {name && <p className={styles.name}>{name}</p>}
        {isNumberShown && <p className={styles.number}>{formatNumber(user.userNumber)}</p>}
      </div>
      <AppButton variant="soft" compact onClick={takingAway(onClick)} {...button} />
    </div>
  );
}
