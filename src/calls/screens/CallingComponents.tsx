import { useEffect, useReducer } from "react";
import { currentCall } from "@/calls/currentCall";
import { showMessage } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { callState, isLineTaken } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { lazyView } from "@/ui/shell/views/lazyView";
import { ECallConfigEventAction } from "@/wire/enums";

const callView = lazyView(() => import("./CallView"), "CallView");
/** After the chat list has been drawn, and before most first calls. */
const LOADS_AFTER_MS = 5000;

/** Nobody can see a call without its screen, let alone end it. */
function giveUp(error: unknown): void {
  logFailure("Loading the call screen", error);
  if (!currentCall.get()) return;
  emitLocalEvent(EListners.callListners, { action: ECallConfigEventAction.signOutDuringACall });
  showMessage(translateText("ERROR_CONNECTING_CALL_PLEASE_TRY_AGAIN_LATER"));
}

/** Mounted once over the screens. Whatever call there is, it shows. */
export function CallingComponents() {
  const hasCall = useStore(currentCall, (call) => call !== null);
  // One that still waits behind the lock is to show as soon as that has gone, ahead of the chat list.
  const isComing = useStore(callState, isLineTaken);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const load = () => callView.load().then(redraw, giveUp);
    const timer = setTimeout(load, hasCall || isComing ? 0 : LOADS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [hasCall, isComing]);
  const View = callView.loaded;
  return hasCall && View && <View />;
}
