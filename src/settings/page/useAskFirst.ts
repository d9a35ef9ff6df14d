import { useRef } from "react";
import { askForPin } from "@/account/ownerHere/askForPin";
import { within } from "@/core/async/within";
import { navigationEmit } from "@/core/navigation";

/** The time in which whoever has switched it on chooses for how long, without the PIN once more. */
const CHOOSES_WITHIN_MS = 60_000;

export type AskFirst = (letIn: () => void) => void;

/** For a choice that takes effect once whoever has borrowed the open phone has given it back. */
export function useAskFirst(): AskFirst {
  const wasJustAsked = useRef<() => boolean>(() => false);
  return (letIn) => {
    if (wasJustAsked.current()) return letIn();
    askForPin(() => {
      wasJustAsked.current = within(CHOOSES_WITHIN_MS);
      navigationEmit({ type: "goback" });
      letIn();
    });
  };
}
