import { createStore, type Readable, useStore } from "../createStore";
import { isOutOfSight, watchSight } from "../sight";
import { socketState } from "./socket";

/** Nearly every start and every return has a shorter wait. */
const WORTH_SAYING_MS = 1000;

/**
 * True once somebody has looked at the app for so long while `isWaiting` that a screen should say so. Each of the
 * `sources` tells when that may have changed.
 */
export function createLongWait(
  isWaiting: () => boolean,
  sources: readonly ((listener: () => void) => unknown)[],
): Readable<boolean> {
  const isLong = createStore(false);
  let timer: ReturnType<typeof setTimeout> | undefined;
  function look(): void {
    if (isWaiting() && !isOutOfSight()) {
      timer ??= setTimeout(() => isLong.set(true), WORTH_SAYING_MS);
      return;
    }
    clearTimeout(timer);
    timer = undefined;
    isLong.set(false);
  }
  for (const subscribe of [...sources, watchSight]) subscribe(look);
  look();
  return isLong;
}

const isWaitLong = createLongWait(
  () => ["connecting", "turnedAway"].includes(socketState.get()),
  [socketState.subscribe],
);

/** What a header says while somebody is kept waiting for the connection. */
export function useConnectionWait(): "CONNECTING" | "TURNED_AWAY" | undefined {
  const isLong = useStore(isWaitLong);
  const isTurnedAway = useStore(socketState, (state) => state === "turnedAway");
  if (!isLong) return undefined;
  return isTurnedAway ? "TURNED_AWAY" : "CONNECTING";
}
