import { type ReactNode, useEffect, useSyncExternalStore } from "react";
import { subscribeToLock } from "@/core/appLock";
import { dismissOwner, mayStayOpen } from "@/core/ownerHere";
import { onLongAbsence } from "@/core/state/away";
import { useLeave } from "@/ui/shell/navigation/place";
import { type OptionalStep, ProvePin } from "./ProvePin";

let pagesOpen = 0;

/**
 * Whether the account's PIN was typed for this page, or for one that has led to it. It is asked for anew once
 * all of them have closed, or the app was left for so long that somebody else may hold the phone. The lock's
 * question is then enough.
 */
export function useOwnerHere(): boolean {
  useEffect(() => {
    pagesOpen++;
    const stop = onLongAbsence(() => dismissOwner("away"));
    return () => {
      stop();
      pagesOpen--;
      if (pagesOpen === 0) dismissOwner();
    };
  }, []);
  return useSyncExternalStore(subscribeToLock, mayStayOpen);
}

interface BehindPinProps {
  optional?: OptionalStep;
  children: ReactNode;
}

/**
 * The one rule for whatever lets somebody into the account later: the PIN comes first. The owner may have handed
 * the open phone to somebody. No such request is sent without it (`provenPost`).
 */
export function BehindPin({ optional, children }: BehindPinProps) {
  const leave = useLeave();
  return useOwnerHere() ? children : <ProvePin onBack={leave} optional={optional} />;
}
