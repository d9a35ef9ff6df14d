import { useEffect, useEffectEvent, useRef, useState } from "react";
import { isRefused } from "@/api/errors";
import { setHeldUp } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { logFailure, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { rebuildFriends } from "@/messaging/control/friends/resync";
import { initKeyChangeProcessV2 } from "@/messaging/keys/rotation";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Logo } from "@/ui/kit/marks/Brand";
import { Engraving } from "@/ui/kit/marks/Engraving";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { ExpectedError } from "@/wire/expected";
import { InfoPage } from "../widgets/InfoPage";
import { MovingGears } from "../widgets/MovingGears";
import styles from "./SyncLoading.module.css";

interface DoNotCloseParams {
  /** Rebuilds the friend list, in place of changing the account's keys. */
  isSyncFriends?: boolean;
  /** The one-time change of keys that an app update asks for. */
  isCurveChangeProcess?: boolean;
  /** Leads on, once the person has seen that all is done. */
  callBack?: () => void;
}

declare module "@/core/navigation" {
  interface RouteParams {
    DoNotCloseModal: DoNotCloseParams | undefined;
  }
}

const RETRY_MS = 1000;

type State = "working" | "offline" | "failed" | "done";

const TEXTS = {
  offline: "WAITING_FOR_CONNECTION",
  failed: "UPDATE_PROCESS_FAILED",
  done: "UPDATE_PROCESS_DONE",
} as const;

/** Holds the person while the account's keys are changed, or its friends are fetched again. */
export function DoNotCloseModal({ params = {} }: ScreenProps<"DoNotCloseModal">) {
  const { isSyncFriends = false, isCurveChangeProcess = false, callBack } = params;
  const [state, setState] = useState<State>("working");
  const [progress, setProgress] = useState(0);
  const isGone = useRef(false);

  async function attempt(): Promise<Exclude<State, "working">> {
    try {
      if (isSyncFriends) await rebuildFriends(setProgress);
      else {
        writeLogToFile(`KEY_CHANGE_PROCESS_STARTED: ${isCurveChangeProcess}`);
        await initKeyChangeProcessV2({ isCurveChangeProcess });
      }
      return "done";
    } catch (error) {
      logFailure("Renewing the account's keys or friends", error);
      const isLineDown = error instanceof ExpectedError && error.isExpected && !isRefused(error);
      return isLineDown && !isSyncFriends ? "offline" : "failed";
    }
  }

  /** Nobody can be written to without the keys, so they are tried again until the line is back. */
  async function run(): Promise<void> {
    setState("working");
    let outcome = await attempt();
    while (outcome === "offline" && !isGone.current) {
      setState(outcome);
      await delay(RETRY_MS);
      outcome = await attempt();
    }
    setState(outcome);
  }

  const start = useEffectEvent(() => void run());
  useEffect(() => {
    isGone.current = false;
    // Nothing here needs a lock, and one that comes down meanwhile mustn't lead away.
    setHeldUp(true);
    globalState.isMovedForward = true;
    start();
    return () => {
      isGone.current = true;
    };
  }, []);

  const isWaiting = state === "working" || state === "offline";
  const task = isSyncFriends ? "PLEASE_WAIT_FOR_FRIENDS" : "PLEASE_WAIT_FOR_UPDATE";
  return (
    <InfoPage foot={<p className="secondary">{translateText("STAY_ANONYMOUS")}</p>}>
      <Logo size={53} className={styles.logo} />
      {isWaiting ? <MovingGears /> : <Engraving icon={state === "done" ? "check" : "warning"} />}
      <p role="status">{translateText(state === "working" ? task : TEXTS[state])}</p>
      {isWaiting && isSyncFriends && (
        <div
          role="progressbar"
          aria-label={translateText(task)}
          aria-valuenow={Math.round(progress * 100)}
          className={styles.track}
        >
          <i style={{ width: `${progress * 100}%` }} />
        </div>
      )}
      {state === "done" && (
        <AppButton onClick={() => callBack?.()}>{translateText("CONTINUE")}</AppButton>
      )}
      {state === "failed" && (
        <AppButton onClick={() => void run()}>{translateText("TRY_AGAIN")}</AppButton>
      )}
    </InfoPage>
  );
}
