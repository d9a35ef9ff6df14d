import { useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";

/** For a page that closes once what is set up on it has been saved. */
export function useSetUp(goBackWithin: () => boolean = () => false) {
  const isStillHere = useStillHere();
  const leave = useLeave();
  const [isBusy, setBusy] = useState(false);

  function goBack(): true {
    if (!goBackWithin()) leave?.();
    return true;
  }
  useBackHandler(goBack);

  async function save(work: () => Promise<void>): Promise<void> {
    setBusy(true);
    try {
      await work();
      if (isStillHere()) leave?.();
    } catch (error) {
      alertFailure("Setting up a way of recovery", error);
    } finally {
      setBusy(false);
    }
  }

  return { isBusy, save, goBack };
}
