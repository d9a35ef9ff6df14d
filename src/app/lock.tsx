import { PinLock } from "@/account/lock/PinLock";
import { atLock } from "@/assets/locales/en/atLock";
import { currentUserNumber } from "@/core/account";
import { recallChangedPin } from "@/core/changedPin";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { addEnglish } from "@/core/texts";
import { getFirstConversations } from "@/db/conversations/chatList";
import { loadPicturesOfChats } from "@/db/friends/friendsMap";
import { isErasureDue } from "@/services/erasing/deadline";
import { checkSixDigit } from "@/services/lock/lock";
import { isPinAloneAsked } from "@/services/security/nextLock";
import { isUnlockWaived } from "@/services/security/skipWindow";
import { setSystemTimezone } from "@/services/texts/timePatterns";
import { watchAppState } from "./lifecycle/appState";
import { wireRecord } from "./wiring/record";

export const pinLock = <PinLock />;

/** All that the lock, the account's record and a list that is drawn at once need. The engines wire the rest. */
export function wireLock(): void {
  addEnglish(atLock);
  setSystemTimezone();
  wireRecord();
  watchAppState();
}

/** The database has time for it while the account's record is taken up, and the list is drawn as soon as the lock is there. */
export function readListAhead(): void {
  const account = currentUserNumber();
  if (!account || isErasureDue(account)) return;
  inBackground("Reading the first chats", getFirstConversations(account));
}

/**
 * What the start would show if nothing else is due: the lock, which goes up at once, or the chat list where the PIN isn't
 * asked for.
 */
export function lockAhead(): "lock" | "list" | undefined {
  recallChangedPin();
  const account = currentUserNumber();
  if (!isPinAloneAsked() || isErasureDue(account)) return undefined;
  // The account has moved to another phone, and its secrets are to go from this one first.
  if (prefs.SECRETS_OWED.of(account).get()) return undefined;
  if (isUnlockWaived()) {
    // The list waits for the lockouts, which the database reads next.
    inBackground("Reading the first pictures", loadPicturesOfChats());
    return "list";
  }
  checkSixDigit();
  return "lock";
}
