import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";

/** How long the first run still counts as going on, for all that waits for its end. */
const FIRST_RUN_ENDS_AFTER_MS = 5000;

/** Back to where the guide was opened; at the end of the first run, on to the chat list. */
export function leaveGuide(): void {
  if (!globalState.isFromStart) {
    navigationEmit({ type: "goback" });
    return;
  }
  setTimeout(() => {
    globalState.isFromStart = false;
  }, FIRST_RUN_ENDS_AFTER_MS);
  navigationEmit({ type: "reset", routeName: Screens.messages });
}
