import { type ReactNode, useState, useSyncExternalStore } from "react";
import { type CoverFlag, isCoverShown, subscribeToLock } from "@/core/appLock";
import { Cover } from "@/ui/kit/layers/Cover";
import type { LayerPlace } from "@/ui/kit/layers/Layer";

/** From the bottom: password, the PIN lock and what it opens, no network, biometrics. */
const PLACES: Record<CoverFlag, LayerPlace> = {
  isPassCodeSecurityVisible: { rank: "lock", priority: 1 },
  showedPinModal: { rank: "lock" },
  showedStealthCover: { rank: "overLock", priority: Number.MAX_SAFE_INTEGER - 1 },
  showedFaceID: { rank: "overLock", priority: Number.MAX_SAFE_INTEGER },
};

/** Nothing is locked any more: the app is back in the document, and an alert or a call may lie over this. */
const LIFTED: LayerPlace = { rank: "front", priority: 0 };

interface LockCoverProps {
  flag: CoverFlag;
  label: string;
  describedBy?: string;
  /** The lock has lifted, and stays in sight over what is being drawn. */
  isKept?: boolean;
  "data-testid": string;
  children: ReactNode;
}

/** Covers the app at once while its flag is set. When that is cleared, it fades over an app that can be used. */
export function LockCover({ flag, isKept = false, ...cover }: LockCoverProps) {
  const isShown = useSyncExternalStore(subscribeToLock, () => isCoverShown(flag));
  // A lock that comes back while the last one is still fading starts empty.
  const [turn, setTurn] = useState({ isShown, count: 0 });
  if (turn.isShown !== isShown) setTurn({ isShown, count: turn.count + Number(isShown) });
  const place = isKept ? LIFTED : PLACES[flag];
  return <Cover key={turn.count} open={isShown || isKept} animation="none" {...place} {...cover} />;
}
