/** The offer to restore that an account's person has still to answer. */
import { currentUserNumber } from "@/core/account";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { backupAccount, isLeftToPhone } from "../account";
import { backupState, type RestoreOffer } from "../backupState";

/** Nothing is backed up meanwhile. A note at each start would have people give up their old chats. */
const REMINDED_AFTER_MS = 3 * 24 * 60 * 60_000;

/** Restore screens that are open as a route, and those that are shown in any way. */
let screens = 0;
let mounted = 0;

const counted = (count: number, isMounted: boolean) => Math.max(0, count + (isMounted ? 1 : -1));

function getPending(account?: string): RestoreOffer | null {
  const user = backupAccount(account);
  // One may be left from before the device was linked.
  if (isLeftToPhone(user)) return null;
  const { routeName } = backupPrefs.restorePending.of(user).get() ?? {};
  return typeof routeName === "string" && routeName ? { routeName } : null;
}

const putOffAt = (account?: string) => backupPrefs.restorePutOffAt.of(backupAccount(account));
const othersBackupAt = (account?: string) =>
  backupPrefs.othersBackupAt.of(backupAccount(account)).get();

/** Whether the offer stands in the backup's settings alone. Nobody has put off a backup that another phone made since. */
const isPutOff = (account?: string): boolean =>
  putOffAt(account).isStored() && putOffAt(account).get() >= othersBackupAt(account);

/** A restore screen that is open as a route shows the offer itself. */
const shouldShowGate = (): boolean => screens === 0 && getPending() !== null && !isPutOff();

function isReminderDue(): boolean {
  const isForgotten = getAccurateTime() - putOffAt().get() >= REMINDED_AFTER_MS;
  return isPutOff() && isForgotten && getPending() !== null;
}

function announce(): void {
  const offer = shouldShowGate() ? getPending() : null;
  const isNews = offer?.routeName !== backupState.get().restoreOffer?.routeName;
  if (isNews) backupState.set({ restoreOffer: offer });
  backupState.set({ restoreForgottenBy: isReminderDue() ? backupAccount() : "" });
}

export const RestoreOfferStore = {
  getPending,
  shouldShowGate,
  announce,
  isPutOff,

  /** Keeps the offer for the next start, and shows nothing now. */
  note: (account: string): Promise<void> =>
    backupPrefs.restorePending.of(account).save({ routeName: "messages" }),

  /** Keeps the offer, also after the app's end, and asks now. */
  remember(offer: RestoreOffer, account = currentUserNumber()): void {
    if (account) backupPrefs.restorePending.of(account).set(offer);
    putOffAt(account).remove();
    announce();
  },

  forget(account?: string): void {
    backupPrefs.restorePending.of(backupAccount(account)).remove();
    putOffAt(account).remove();
    announce();
  },

  /** Keeps the offer, and all that waits for its answer, without asking again. */
  putOff(): void {
    // This clock may lag behind the server's, which says when the backup was stored.
    putOffAt().set(Math.max(othersBackupAt(), getAccurateTime()));
    announce();
  },

  noteScreen(isMounted: boolean): void {
    screens = counted(screens, isMounted);
    announce();
  },

  noteUi(isMounted: boolean): void {
    mounted = counted(mounted, isMounted);
  },

  uiIsMounted: (): boolean => mounted > 0,
};
