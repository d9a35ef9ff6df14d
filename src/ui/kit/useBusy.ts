import { useState } from "react";

/**
 * Whether the work is still going on, and what begins it. React's own actions aren't used: until one has ended, nothing
 * shows that is drawn at a low priority, wherever that is.
 */
export function useBusy(): [isBusy: boolean, start: (work: () => Promise<unknown>) => void] {
  const [isBusy, setBusy] = useState(false);
  function start(work: () => Promise<unknown>): void {
    setBusy(true);
    void work().finally(() => setBusy(false));
  }
  return [isBusy, start];
}
