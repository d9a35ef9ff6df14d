/*
 * Shows how far a link has come as a percentage, a bar and a count of steps. Sync events move the
 * creep, a timer turns the creep into the value drawn, and the completed event overrides both with
 * 100.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { EListners } from "@/core/channels";
import { translateText } from "@/core/texts";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { AT_START, creepOn, valueAt } from "./creep";
import styles from "./linking.module.css";

/** Often enough for the bar's own transition to join the steps. */
const TICK_MS = 200;
const FINISH_MS = 350;

/** How far the account has come, from the moment this is shown. Calls back once the bar is full. */
export function LinkProgress({ onFull }: { onFull?: () => void }) {
  const [creep, setCreep] = useState(AT_START);
  const [value, setValue] = useState(0);
  const [steps, setSteps] = useState({ completed: 0, total: 0 });
  const [isDone, setDone] = useState(false);

  useLocalEvent(EListners.syncProgress, ({ completed, total: tables }) => {
    // The devices travel beside the tables that are counted.
    const total = tables > 0 ? tables + 1 : 0;
    // An event with no tables gives a total of 0; the last known total then stays, and creepOn
    // leaves the bar's course alone.
    setSteps((last) => ({ completed, total: total || last.total }));
    setCreep((last) => creepOn(last, completed, total, Date.now()));
  });
  useLocalEvent(EListners.dataTransferCompleted, () => setDone(true));

  // An effect event sees the latest creep, so the interval below is set once and still follows
  // later steps.
  const move = useEffectEvent(() => setValue(valueAt(creep, Date.now())));
  useEffect(() => {
    const timer = setInterval(move, TICK_MS);
    return () => clearInterval(timer);
  }, []);
  useEffect(() => {
    // Without onFull, as in ScanDevice, the bar just stays at 100. A changed onFull restarts the
    // wait, so callers should pass a stable function.
    if (!isDone || !onFull) return;
    const timer = setTimeout(onFull, FINISH_MS);
    return () => clearTimeout(timer);
  }, [isDone, onFull]);

  const shown = isDone ? 100 : Math.round(value);
  return (
    <div className={styles.overlay}>
      <div className={styles.progress} data-testid="linkProgress">
        <p role="status">{translateText("LINKING_PROGRESS")}</p>
        <b>{shown}%</b>
        <div
          role="progressbar"
          aria-label={translateText("LINKING_PROGRESS")}
          aria-valuenow={shown}
          className={styles.track}
        >
          <i data-done={isDone || undefined} style={{ width: `${isDone ? 100 : value}%` }} />
        </div>
        <small>{steps.total > 0 && `${steps.completed}/${steps.total}`}</small>
      </div>
    </div>
  );
}
