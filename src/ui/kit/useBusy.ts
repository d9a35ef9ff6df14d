import { useState } from "react";

/**
 * Whether work is going on, and what runs it and hands on its answer. React's own actions aren't
 * used: until one has ended, nothing shows that is drawn at a low priority, wherever that is.
 */
export function useBusy(): [isBusy: boolean, whileBusy: <T>(work: () => Promise<T>) => Promise<T>] {
  const [isBusy, setBusy] = useState(false);
  function whileBusy<T>(work: () => Promise<T>): Promise<T> {
    setBusy(true);
    return work().finally(() => setBusy(false));
  }
  return [isBusy, whileBusy];
}
