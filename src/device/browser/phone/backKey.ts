import { createBackHandlers } from "../../shared/backHandlers";
import { isForInputMethod } from "../../shared/inputMethod";
import type { BackKey } from "../../types";

const SPARE = "spare";

/** The back key takes a spare history entry away; while the app deals with it, another is laid. */
export function createBackKey(): BackKey {
  const { addHandler, press } = createBackHandlers();
  let isInUse = false;

  function laySpare(): void {
    if (isInUse && history.state !== SPARE) history.pushState(SPARE, "", location.pathname);
  }

  addEventListener("popstate", () => {
    if (!isInUse || history.state === SPARE) return;
    if (press()) laySpare();
    else history.back();
  });
  // Where there was no page to go back to, the app is still here and needs a new spare entry.
  addEventListener("click", laySpare, { capture: true });
  addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.repeat || isForInputMethod(event)) return;
    // An open dialog closes by itself, and the screen under it must stay.
    if (event.defaultPrevented || document.querySelector("dialog:modal")) return;
    if (press("escape")) event.preventDefault();
  });

  return {
    addHandler(handler) {
      isInUse = true;
      laySpare();
      return addHandler(handler);
    },
  };
}
