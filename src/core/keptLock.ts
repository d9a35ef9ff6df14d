/** How the lock looked last, for the next start's early pad. */
import type { LockLook, LockState } from "./earlyPad";
import { prefs } from "./prefs";

export function keptLock(): Partial<LockLook & LockState> {
  return prefs.EARLY_PAD.get();
}

export function keepLock(changes: Partial<LockLook & LockState>): void {
  prefs.EARLY_PAD.set({ ...keptLock(), ...changes });
}
