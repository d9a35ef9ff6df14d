import { createListeners } from "../../shared/listeners";
import type { SystemCallAction, SystemCalls } from "../../types";
import { keepAwake } from "../phone/keepAwake";

const ACTIONS: [sessionAction: string, SystemCallAction][] = [
  ["hangup", "hangUp"],
  ["togglemicrophone", "toggleMicrophone"],
  ["togglecamera", "toggleCamera"],
];

/** A browser that doesn't know an action throws, and so does the compiler's list of them. */
function handle(action: string, handler: (() => void) | null): void {
  const { mediaSession } = navigator;
  try {
    Reflect.apply(mediaSession.setActionHandler, mediaSession, [action, handler]);
  } catch {}
}

/** A browser may refuse while the page is hidden, and some give no promise at all. */
async function settled(change: Promise<void> | undefined): Promise<void> {
  try {
    await change;
  } catch {}
}

/** No browser offers the system's own call screen, so this is the control of what is playing. */
export function createSystemCalls(): SystemCalls & { isInCall(): boolean } {
  const { add: onAction, tell } = createListeners<SystemCallAction>();
  let letSleep: (() => void) | undefined;
  const session = "mediaSession" in navigator ? navigator.mediaSession : undefined;
  return {
    begin({ name }) {
      letSleep ??= keepAwake();
      if (!session) return;
      session.metadata = new MediaMetadata({ title: name });
      for (const [action, told] of ACTIONS) handle(action, () => tell(told));
    },
    setMicrophone: (isOn) => void settled(session?.setMicrophoneActive?.(isOn)),
    setCamera: (isOn) => void settled(session?.setCameraActive?.(isOn)),
    end() {
      letSleep?.();
      letSleep = undefined;
      if (!session) return;
      session.metadata = null;
      for (const [action] of ACTIONS) handle(action, null);
    },
    onAction,
    isInCall: () => letSleep !== undefined,
  };
}
