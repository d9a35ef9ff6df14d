/*
 * Draws a button with the running length of the call, and a press dispatches `false` for the flag
 * that `useIsCallMinimised` reads.
 */
import { setCallBackButtonClicked, useAppDispatch, useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { keepField } from "../keyboard";
import styles from "./CallHeaderComponent.module.css";
import { useCallClock } from "./useCallClock";

/** The bar above the screens that leads back to a minimised call. */
export function CallHeaderComponent() {
  const dispatch = useAppDispatch();
  // A `null` start becomes 0, which `useCallClock` counts as not started, so the clock stands at
  // zero.
  const clock = useCallClock(useAppSelector((state) => Number(state.callStartTimer)));

  return (
    <button
      type="button"
      className={styles.bar}
      onMouseDown={keepField}
      onClick={() => dispatch(setCallBackButtonClicked(false))}
    >
      <span className="one-line">{translateText("TAP_TO_RETURN_CALL")}</span> <span>{clock}</span>
    </button>
  );
}
