import { translateText } from "@/core/texts";
import type { WrongAttemptInfo } from "@/services/security/lockouts";
import { classNames } from "@/ui/kit/classNames";
import styles from "./PinPanel.module.css";

/** How many tries each `onScreenCount` leaves before a lockout. At the others one has just begun. */
const TRIES_LEFT: Readonly<Record<number, number>> = { 0: 3, 1: 2, 2: 1, 4: 1 };

function lastTryText({ lockedTime }: WrongAttemptInfo): string {
  if (!lockedTime) return translateText("LAST_TRY_BEFORE_SIGN_OUT", 1);
  return translateText("PASS_WRONG_ATTEMPT_ALERT", 1, lockedTime);
}

function warningText(attempt: WrongAttemptInfo, isWrongPin: boolean): string | false {
  const left = TRIES_LEFT[attempt.onScreenCount];
  const lastTry = left === 1 && lastTryText(attempt);
  if (!isWrongPin) return lastTry;
  if (!left) return translateText("ALERT19");
  return translateText("WRONG_PIN", lastTry || translateText("TRIES_LEFT", left));
}

interface WarningProps {
  attempt?: WrongAttemptInfo;
  /** Says so as well. Otherwise only the last try is warned of. */
  isWrongPin?: boolean;
  /** Said in place of the tries that are left. */
  refusal?: string | undefined;
  /** Typing has gone on. */
  isOver?: boolean;
  className?: string;
}

/** Keeps its height while it is empty, and that of its words once they are over, so that no dot moves. */
export function PinWrongAttemptText(props: WarningProps) {
  const { attempt, isWrongPin = false, refusal, isOver = false, className } = props;
  const text = refusal ?? (attempt && warningText(attempt, isWrongPin));
  return (
    <p
      className={classNames(styles.warning, className)}
      data-testid="defaultPinInnerComponent_View_4"
    >
      {text && (
        <span
          key={String(isOver)}
          role="alert"
          className={isOver ? styles.over : undefined}
          data-testid="defaultPinInnerComponent_Text_2"
        >
          {text}
        </span>
      )}
    </p>
  );
}
