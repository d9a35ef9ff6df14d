import { type ReactNode, useEffect, useSyncExternalStore } from "react";
import { dismissOwner, isOwnerHere, subscribeToLock } from "@/core/appLock";
import { onLongAbsence } from "@/core/state/away";
import { useLeave } from "@/ui/shell/navigation/place";
import { ProvePin } from "./ProvePin";

let pagesOpen = 0;

/**
 * Whether the account's PIN was typed for this page, or for one that has led to it. It is asked for anew once
 * all of them have closed, or the app was left for so long that somebody else may hold the phone.
 */
export function useOwnerHere(): boolean {
  useEffect(() => {
    pagesOpen++;
    const stop = onLongAbsence(dismissOwner);
    return () => {
      stop();
      pagesOpen--;
      if (pagesOpen === 0) dismissOwner();
    };
  }, []);
  return useSyncExternalStore(subscribeToLock, isOwnerHere);
}

interface BehindPinProps {
  /** What leads back from the PIN, unless the page is simply left. */
  onBack?: () => void;
  children: ReactNode;
}

/**
 * The one rule for whatever lets somebody into the account later: the PIN comes first. The owner may have handed
 * the open phone to somebody. No such request is sent without it (`provenPost`).
 */
export function BehindPin({ onBack, children }: BehindPinProps) {
  const leave = useLeave();
  return useOwnerHere() ? children : <ProvePin onBack={onBack ?? leave} />;
}
