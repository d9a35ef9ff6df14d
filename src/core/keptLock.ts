/** How the lock looked last, for the next start's early pad. That can't load this file: it comes ahead of the preferences. */
import type { KeptLock } from "./earlyPad";
import { prefs } from "./prefs";

export function keptLock(): Partial<KeptLock> {
  return prefs.EARLY_PAD.get();
}

export function keepLock(changes: Partial<KeptLock>): void {
  prefs.EARLY_PAD.set({ ...keptLock(), ...changes });
}
