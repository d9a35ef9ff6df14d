import { PinLock } from "@/account/lock/PinLock";
import { atLock } from "@/assets/locales/en/atLock";
import { currentUserNumber } from "@/core/account";
import { recallChangedPin } from "@/core/changedPin";
import { addEnglish } from "@/core/texts";
import { isErasureDue } from "@/services/erasing/deadline";
import { checkSixDigit } from "@/services/lock/lock";
import { isPinAloneDue } from "@/services/security/nextLock";
import { isUnlockWaived } from "@/services/security/skipWindow";
import { wireRecord } from "./wiring/record";

export const pinLock = <PinLock />;

/** All that the lock and the account's record need. The engines wire the rest. */
export function wireLock(): void {
  addEnglish(atLock);
  wireRecord();
}

/** Locks ahead of the rest of the start, if that would show the lock and nothing else. */
export function lockAhead(): boolean {
  recallChangedPin();
  if (!isPinAloneDue() || isUnlockWaived() || isErasureDue(currentUserNumber())) return false;
  checkSixDigit();
  return true;
}
