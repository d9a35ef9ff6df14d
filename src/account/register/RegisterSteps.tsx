/*
 * Draws the sign-up steps as an ordered list, where comparing each position with `activeStep`
 * decides its look.
 */
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./RegisterSteps.module.css";

/**
 * The order here is the order on screen. Each entry is both text key and React key, so none may
 * appear twice.
 */
const STEPS = ["SCREEN_NAME", "PIN", "AVATAR"] as const;

/** `activeStep` counts from 0. */
export function RegisterSteps({ activeStep }: { activeStep: number }) {
  // With `activeStep` 1, the first entry gets the check mark, the second shows 2 and is the
  // current one, and the third shows 3.
  return (
    <ol className={styles.steps} aria-label={translateText("SIGN_UP_STEPS")}>
      {STEPS.map((step, index) => (
        <li
          key={step}
          aria-current={index === activeStep ? "step" : undefined}
          className={classNames(styles.step, index < activeStep && styles.done)}
        >
          <b>
            {index < activeStep ? <Icon name="check" label={translateText("DONE")} /> : index + 1}
          </b>
          {translateText(step)}
        </li>
      ))}
    </ol>
  );
}
