import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { alertService, plainAlerts } from "@/core/alerts";
import { isConcealing, mayShowChats, setPinLockShown } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { createKeyedQueue } from "@/core/async/serial";
import { EListners } from "@/core/channels";
import { tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { mayBeNamed } from "@/core/knownAccounts";
import { emitModalData } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { removeSecretsOfAccount } from "@/core/prefs/owners";
import { isSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { ECallConfigEventAction } from "@/wire/enums";
import { maskedNumber } from "@/wire/numbers";
import { sessionLeft } from "../erasing/deadline";
import { erasePeopleOf, noteErasureOwed } from "../erasing/erase";
import { screensReplaced } from "../security/shownContent";
import { closeSkipWindow } from "../security/skipWindow";
import { finishBackup } from "./catchUpBackup";
import { fetchAndEmitUDIDs, takesLinkedAlong } from "./devices";
import { isErasureOrdered } from "./erasureOrder";
import { noteFormer } from "./formerAccount";
import { leaveAccount, storeSignOut } from "./leaveAccount";
import { removeAccount } from "./removeAccount";
import { beginSignOut, isSigningOut } from "./signingOut";

interface Manner {
  /** Leaves screens, modals and lock as they are: the caller goes on from here. */
  isSilent?: boolean;
  /** Another account takes its place, and may never get in: see `formerAccount.ts`. */
  makesWay?: boolean;
  /**
   * Too many guesses end the session, also in the open app. So it isn't its owner who logs out, and a linked device stays
   * linked.
   */
  isForGuesses?: boolean;
  /** The account has moved to another device, so the server knows already. */
  isDeviceChange?: boolean;
  /** The account no longer exists on the server. */
  skipServerLogout?: boolean;
  /** The start page offers the account again. */
  showLastUser?: boolean;
  /** Its owner has forgotten a secret, and goes on at the account's sign-in. He may not know his Quon by heart. */
  isForRecovery?: boolean;
  /**
   * Whoever has another account here goes on with that, and may not know his own Quon by heart. Neither a lock that
   * nobody has opened nor a decoy tells who else is here.
   */
  offersOthers?: boolean;
  /**
   * Whoever signs in again goes on. Otherwise a linked device is unlinked, and keeps nothing: that is for its owner alone, and
   * not for somebody at a lock, who may only want to get at his own account.
   */
  staysLinked?: boolean;
  /** This linked device was given up elsewhere. That holds as well if another account has signed in here since. */
  isUnlinked?: boolean;
  /** Whether the linked devices go too. Unless it is given, that is for an owner who has entered the PIN. */
  takesOthers?: boolean;
}

/**
 * What erases the account's chats from this device, and whatever names people, says whose: by then another may have
 * signed in, perhaps the one of whoever holds the phone.
 */
type Extent =
  { isDeleteData?: false; account?: string } | { isDeleteData: boolean; account: string };

export type SignOutOptions = Manner & Extent;

/** Somebody waits for the start page. */
const ORDER_WAIT_MS = 3000;
const BACKUP_WAIT_MS = 3000;

const ACCOUNT_MODALS = ["SignoutModal", "ChatImageModal", "ChatVideoModal"] as const;

const inTurn = createKeyedQueue();

function closeWhatIsOpen(): void {
  emitLocalEvent(EListners.closeAllModals);
  emitLocalEvent(EListners.passCodeSecurityListner, false);
  for (const modal of ACCOUNT_MODALS) emitModalData(modal, false);
}

/** Whether the sign-out leads on to the accounts that are here, one that has moved included. */
async function offersAccounts(account: string, options: Manner): Promise<boolean> {
  const { isSilent, isDeviceChange, skipServerLogout, offersOthers } = options;
  // The session may also have ended behind the lock of a lost phone.
  const isCutOff = (isDeviceChange || skipServerLogout) && mayShowChats();
  // Another account may never get in. The one that made way for it is offered then, unless a decoy was open.
  const isUnderWay = (isSilent || prefs.MADE_WAY.get()) && !isConcealing();
  if (!(isUnderWay || isCutOff || offersOthers)) return false;
  const accounts = (await dbService.getRememberdAccounts()).filter(mayBeNamed);
  return accounts.some(({ userNumber }) => isDeviceChange || userNumber !== account);
}

async function showSignedOutScreens(
  account: string,
  options: Manner,
  isOffered: boolean,
): Promise<void> {
  closeWhatIsOpen();
  if (options.isForRecovery || isOffered) await apiService.setAPIInstance();
  if (options.isForRecovery) {
    // With the stored password a quick login would lead back to the lock.
    const params = { isFromSettings: true, user: { userNumber: account } };
    navigationEmit({ type: "reset", routeName: Screens.initSelectionPage, params });
  } else if (isOffered) {
    navigationEmit({ type: "reset", routeName: Screens.AccountSelection });
  } else {
    const offersAccount = options.showLastUser && !options.isDeviceChange;
    const params = offersAccount ? { lastLoggedInUser: account } : undefined;
    navigationEmit({ type: "reset", routeName: Screens.intializing, params });
  }
  await screensReplaced();
  setPinLockShown(false);
  if (options.isDeviceChange) plainAlerts.show(translateText("DEVICE_CHANGE_LOGOUT_ALERT"));
}

/** Whether the chats are gone, and all whom the account knows. */
function erase(account: string): Promise<boolean> {
  const erased = erasePeopleOf(account).then(() => true);
  return tolerate("Erasing the chats", erased, false);
}

/** What a sign-out means for this device. */
interface Parting extends Manner {
  isDeleteData: boolean;
  /** Whether a session is left to end. If an earlier sign-out has ended it, the order to erase still holds. */
  isSignedIn: boolean;
  /** A device that is no longer linked keeps nothing of the account. */
  isUnlinked: boolean;
  /**
   * The account's secrets are erased: whoever has found a lost phone could open the account with
   * them, wherever it is by now.
   */
  losesSecrets: boolean;
  /** The account's linked devices are signed out as well, or this one tells that it is no longer linked. */
  tellsOthers: boolean;
}

/** Ahead of whatever may take seconds: if the app is ended meanwhile, the next start isn't to show the chats. */
const askForPin = () => tolerate("Closing the skip window", closeSkipWindow());

/**
 * A lost phone may be signed out at its lock before it has been online. Without its session it hears only at a later
 * start that its owner has had it erased.
 */
async function isToErase(account: string, options: SignOutOptions): Promise<boolean> {
  const { isDeviceChange, isDeleteData, skipServerLogout } = options;
  const needsNoOrder = isDeviceChange || isDeleteData || skipServerLogout || isSocketConnected();
  if (needsNoOrder || currentUserNumber() !== account) return false;
  await askForPin();
  const answer = withDeadline(isErasureOrdered(account), ORDER_WAIT_MS, "Whether to erase");
  return tolerate("Asking whether to erase", answer, false);
}

function partingOf(account: string, given: SignOutOptions, isOrdered: boolean): Parting {
  const isSignedIn = currentUserNumber() === account;
  const isLinked = isSignedIn && prefs.IS_LINKED_DEVICE.of(account).get();
  // A silent sign-out only makes way for another account.
  const staysLinked = given.staysLinked || given.isForGuesses || given.isSilent;
  const isUnlinked = given.isUnlinked || (isLinked && !staysLinked);
  const keepsNothing = isUnlinked || isOrdered;
  const options = keepsNothing ? { ...given, showLastUser: false, isForRecovery: false } : given;
  const { isDeviceChange = false } = options;
  const isDeleteData = keepsNothing || given.isDeleteData === true;
  const takesOthers = !isLinked && (given.takesOthers ?? takesLinkedAlong());
  return {
    ...options,
    isDeleteData,
    isSignedIn,
    isUnlinked,
    losesSecrets: isOrdered || (isDeviceChange && isDeleteData),
    // A device that has taken the account over has signed out the linked ones itself.
    tellsOthers: !isDeviceChange && (isUnlinked || takesOthers),
  };
}

/** Ahead of any erasure, since nothing joins the backup of an account whose chats are to go from here. */
async function storeLastChanges(account: string, parting: Parting): Promise<void> {
  const { isSignedIn, isDeviceChange, skipServerLogout, isForGuesses } = parting;
  const hasSession = isSignedIn && !isDeviceChange && !skipServerLogout && isSocketConnected();
  // Behind the lock, the app was left before.
  if (!hasSession || isForGuesses || !mayShowChats()) return;
  const finishing = finishBackup(account);
  if (!finishing) return;
  await askForPin();
  const stored = withDeadline(finishing, BACKUP_WAIT_MS, "The backup's last changes");
  await tolerate("Storing the last changes", stored);
}

/** Notes what is to be erased, so that the next start goes on with it if the app is killed. */
async function noteWhatGoes(
  account: string,
  parting: Pick<Parting, "isUnlinked" | "isDeleteData" | "losesSecrets">,
): Promise<void> {
  if (parting.isUnlinked) {
    await tolerate("Noting the removal", prefs.REMOVAL_OWED.of(account).save(true));
  }
  if (parting.isDeleteData) {
    await noteErasureOwed(account, parting.losesSecrets ? "secrets" : "people");
  }
}

/**
 * Gives whether accounts are offered, whether linked devices that should have gone too may still be in, and whether the
 * next start will know of the sign-out.
 */
async function endSession(account: string, parting: Parting) {
  const isOwners = mayShowChats() && !parting.makesWay && !parting.isForGuesses;
  emitLocalEvent(EListners.callListners, { action: ECallConfigEventAction.signOutDuringACall });
  emitLocalEvent(EListners.callListners, { type: "endCallV2" });
  sessionLeft();
  alertService.dismissAll({ sparesPlain: parting.isSilent });
  await askForPin();
  if (!parting.isSilent) {
    await tolerate("Forgetting who logged out before", dbService.forgetLastLoggedOut());
  }
  if (mayShowChats()) {
    await tolerate("Noting what was seen", dbService.updateRememberAccountCount(account));
  }
  if (parting.showLastUser) {
    await tolerate("Remembering", dbService.updateRememberAccount(account, true));
  }
  // Ahead of all that takes long: the page may end before its last step.
  const isOffered = await offersAccounts(account, parting);
  await tolerate("Offering the accounts", prefs.OFFERS_ACCOUNTS.save(isOffered));
  // Done even before a switch: if the account is erased or removed here while another is signed in,
  // this phone can no longer sign out its linked devices.
  const areOthersOut = !parting.tellsOthers || (await fetchAndEmitUDIDs(account));
  await tolerate("Forgetting the linked devices", dbService.deleteAllUserDevices(account));
  const isStored = await leaveAccount({
    tellServer: !parting.isDeviceChange && !parting.skipServerLogout,
    isOwners,
  });
  apiService.clearAPIInstance();
  // Where the server has ended the session, nobody was told that the others go as well.
  const isPromised = !parting.isUnlinked && !parting.skipServerLogout;
  return { isOffered, areOthersIn: isPromised && !areOthersOut, isStored };
}

/** Erases what this sign-out takes. False when chats that should be gone are still here. */
async function eraseWhatGoes(account: string, parting: Parting): Promise<boolean> {
  if (parting.losesSecrets) {
    await tolerate("Forgetting the account's secrets", removeSecretsOfAccount(account));
  }
  const isErased = !parting.isDeleteData || (await erase(account));
  if (parting.isUnlinked) await tolerate("Removing the account", removeAccount(account));
  return isErased;
}

async function signOut(account: string, options: SignOutOptions): Promise<void> {
  const parting = partingOf(account, options, await isToErase(account, options));
  await storeLastChanges(account, parting);
  await noteWhatGoes(account, parting);
  await noteFormer(account, parting.makesWay === true && !parting.isDeleteData);
  const ended = parting.isSignedIn ? await endSession(account, parting) : undefined;
  const isErased = await eraseWhatGoes(account, parting);
  // What was erased has made room.
  const isStored = !ended || ended.isStored || currentUserNumber() !== "" || (await storeSignOut());
  // The sign-in begins on a new page: that would find the account still here, and take along what is said below.
  const isForRecovery = parting.isForRecovery && isStored;
  if (ended && !parting.isSilent) {
    await showSignedOutScreens(account, { ...parting, isForRecovery }, ended.isOffered);
  }
  // Another account may be open by the time that somebody reads it.
  const whose = { title: maskedNumber(account) };
  if (!isErased) plainAlerts.show(translateText("CHATS_NOT_ERASED"), whose);
  if (!isStored && !parting.isSilent) {
    plainAlerts.show(translateText("SIGN_OUT_NOT_STORED"), whose);
  }
  // Whoever has one of them would go on reading.
  if (ended?.areOthersIn) plainAlerts.show(translateText("LINKED_NOT_LOGGED_OUT"), whose);
}

/**
 * Ends the signed-in state of the current account; one that is named has to be it still. Nothing of it is still
 * running when the promise resolves, so the next account may be set up at once. Never rejects.
 */
export async function signoutProcess(options: SignOutOptions = {}): Promise<void> {
  const { account = currentUserNumber() } = options;
  const end = beginSignOut();
  await tolerate(
    "Signing out",
    inTurn("session", async () => {
      if (account) await signOut(account, options);
    }),
  );
  end();
}

/** For an account that is about to sign in. */
export const makeWay = (how: Pick<Manner, "takesOthers"> = {}): Promise<void> =>
  signoutProcess({ ...how, isSilent: true, makesWay: true });

/** After too many wrong entries. */
export const signOutForLockout = (
  account: string,
  how: Pick<Manner, "offersOthers"> = {},
): Promise<void> => signoutProcess({ ...how, account, takesOthers: false, isForGuesses: true });

/** This device was unlinked, or another one has closed the account. A linked one keeps nothing of it. */
export async function leaveUnlinkedDevice(
  account = currentUserNumber(),
  wasLinked = prefs.IS_LINKED_DEVICE.of(account).get(),
): Promise<void> {
  const isOwnWish = isSigningOut();
  // First: the server says it only once, and an earlier sign-out may still be under way.
  await noteWhatGoes(account, { isUnlinked: wasLinked, isDeleteData: true, losesSecrets: false });
  // This device has no say over the others any more.
  await tolerate("Forgetting the other devices", dbService.deleteAllUserDevices(account));
  await signoutProcess({
    account,
    isDeleteData: true,
    skipServerLogout: true,
    isUnlinked: wasLinked,
  });
  if (isOwnWish) return;
  plainAlerts.show(translateText(wasLinked ? "DEVICE_UNLINKED_ALERT" : "ACCOUNT_CLOSED_ELSEWHERE"));
}

/** The chats stay, for whoever signs in again, unless the server no longer knows this linked device. */
export async function leaveEndedSession({ isForgotten }: { isForgotten: boolean }): Promise<void> {
  if (isForgotten && prefs.IS_LINKED_DEVICE.of(currentUserNumber()).get()) {
    return leaveUnlinkedDevice();
  }
  // Two renewals that share a request are refused together.
  if (isSigningOut()) return;
  await signoutProcess({ skipServerLogout: true, staysLinked: true });
  plainAlerts.show(translateText("SESSION_ENDED_ALERT"));
}
