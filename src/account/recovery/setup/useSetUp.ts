import { useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { useUnsaved } from "@/ui/shell/navigation/useUnsaved";

interface SetUp {
  isChanged: boolean;
  /** True if there was an earlier page to go back to. */
  goBackWithin?(): boolean;
}

/** For a page that closes once what is set up on it has been saved. */
export function useSetUp({ isChanged, goBackWithin }: SetUp) {
  const isStillHere = useStillHere();
  const leave = useLeave();
  const [isBusy, setBusy] = useState(false);

  const leaveAfterAsking = useUnsaved({ isChanged, asks: !isBusy, leave });
  function goBack(): true {
    if (!goBackWithin?.()) leaveAfterAsking?.();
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
