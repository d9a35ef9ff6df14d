import { useEffect, useState } from "react";
import { getAccurateTime } from "@/core/clock";
import { setCallBackButtonClicked, useAppDispatch, useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { dismissKeyboard } from "../keyboard";
import styles from "./CallHeaderComponent.module.css";

const SECOND_MS = 1000;

function clockOf(seconds: number): string {
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, "0");
  const hours = seconds >= 3600 ? `${twoDigits(seconds / 3600)} : ` : "";
  return `${hours}${twoDigits((seconds / 60) % 60)}:${twoDigits(seconds % 60)}`;
}

/** The bar above the screens that leads back to a minimised call. */
export function CallHeaderComponent() {
  const dispatch = useAppDispatch();
  const startedAt = useAppSelector((state) => state.callStartTimer);
  const [now, setNow] = useState(getAccurateTime);
  useEffect(() => {
    const timer = setInterval(() => setNow(getAccurateTime()), SECOND_MS);
    return () => clearInterval(timer);
  }, []);

  function returnToCall(): void {
    dispatch(setCallBackButtonClicked(false));
    dismissKeyboard();
  }

  const elapsed = startedAt ? Math.max(now - Number(startedAt), 0) : 0;
  return (
    <button type="button" className={styles.bar} onClick={returnToCall}>
      {translateText("TAP_TO_RETURN_CALL")} {clockOf(elapsed / SECOND_MS)}
    </button>
  );
}
