/** The offer to restore that an account's person has still to answer. */
import { currentUserNumber } from "@/core/account";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { backupAccount } from "../account";
import { backupState, type RestoreOffer } from "../backupState";

/** Restore screens that are open as a route, and those that are shown in any way. */
let screens = 0;
let mounted = 0;

const counted = (count: number, isMounted: boolean) => Math.max(0, count + (isMounted ? 1 : -1));

function getPending(account?: string): RestoreOffer | null {
  const { routeName } = backupPrefs.restorePending.of(backupAccount(account)).get() ?? {};
  return typeof routeName === "string" && routeName ? { routeName } : null;
}

/** A restore screen that is open as a route shows the offer itself. */
const shouldShowGate = (): boolean => screens === 0 && getPending() !== null;

function announce(): void {
  const offer = shouldShowGate() ? getPending() : null;
  const isNews = offer?.routeName !== backupState.get().restoreOffer?.routeName;
  if (isNews) backupState.set({ restoreOffer: offer });
}

export const RestoreOfferStore = {
  getPending,
  shouldShowGate,
  announce,

  /** Keeps the offer for the next start, and shows nothing now. */
  note: (account: string): Promise<void> =>
    backupPrefs.restorePending.of(account).save({ routeName: "messages" }),

  /** Keeps the offer, also after the app's end. */
  remember(offer: RestoreOffer, account = currentUserNumber()): void {
    if (account) backupPrefs.restorePending.of(account).set(offer);
    announce();
  },

  forget(account?: string): void {
    backupPrefs.restorePending.of(backupAccount(account)).remove();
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
