import { useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { navigationEmit } from "@/core/navigation";
import { useBackHandler } from "@/ui/shell/navigation/place";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";

/**
 * For a page that lies on the PIN page, or else on the list of options: it takes the page below
 * along, whichever that is.
 */
export function useSetUp(goBackWithin: () => boolean = () => false) {
  const isStillHere = useStillHere();
  const [isBusy, setBusy] = useState(false);
  const leave = () => isStillHere() && navigationEmit({ type: "pop", params: 2 });

  function goBack(): true {
    if (!goBackWithin()) leave();
    return true;
  }
  useBackHandler(goBack);

  async function save(work: () => Promise<void>): Promise<void> {
    setBusy(true);
    try {
      await work();
      leave();
    } catch (error) {
      alertFailure("Setting up a way of recovery", error);
    } finally {
      setBusy(false);
    }
  }

  return { isBusy, save, goBack };
}
