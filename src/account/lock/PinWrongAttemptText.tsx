import { translateText } from "@/core/texts";
import type { WrongAttemptInfo } from "@/services/security/lockouts";
import { classNames } from "@/ui/kit/classNames";
import { isLinkedHere } from "../dialogs/linkedHere";
import styles from "./PinPanel.module.css";

/** The counts of wrong attempts after which just one more is left before a lockout. */
const LAST_TRY_AT = [2, 4];

function warningText({ lockedTime }: WrongAttemptInfo): string {
  if (isLinkedHere()) return translateText("LAST_TRY_BEFORE_UNLINKING", 1);
  if (!lockedTime) return translateText("LAST_TRY_BEFORE_SIGN_OUT", 1);
  return translateText("PASS_WRONG_ATTEMPT_ALERT", 1, lockedTime);
}

interface WarningProps {
  attempt?: WrongAttemptInfo;
  className?: string;
}

/** Keeps its height while it is empty, so that nothing moves when the warning comes. */
export function PinWrongAttemptText({ attempt, className }: WarningProps) {
  return (
    <p
      aria-live="assertive"
      className={classNames(styles.warning, className)}
      data-testid="defaultPinInnerComponent_View_4"
    >
      {attempt && LAST_TRY_AT.includes(attempt.onScreenCount) && (
        <span data-testid="defaultPinInnerComponent_Text_2">{warningText(attempt)}</span>
      )}
    </p>
  );
}
