/** The one road from a sign-in that the server has accepted to an account signed in here. */

import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { assertStillCurrent } from "@/api/requests/clients";
import { currentUserNumber } from "@/core/account";
import { followPin, pinChangeOf, pinLengthOf } from "@/core/changedPin";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs, secrets } from "@/core/prefs";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { dbService } from "@/db";
import { checkFriendAndSave } from "@/messaging/friends/lookup";
import { writeKeyPair } from "@/messaging/keys/keyPairs";
import { requireErased } from "@/services/erasing/erase";
import { erasuresEnded } from "@/services/retention/selfDestruct";
import { removeReversePinApplied } from "@/services/security/concealment";
import { forgetFormerErasures, forgetUntoldReversePin } from "@/services/security/untoldReversePin";
import { getNewUpdateFetchDetails } from "@/services/server/updates";
import { proceedUser } from "@/services/session/completeLogin";
import { onFreshPage } from "@/services/session/freshPage";
import { inSignInTurn } from "@/services/session/signInTurn";
import { makeWay, signoutProcess } from "@/services/session/signOut";
import { numberFrom } from "@/wire/fields";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import type { SignedInRecord } from "@/wire/records/account";
import { refuseDuringCall } from "../../dialogs/heldByCall";
import { type DeviceMove, rememberMove, reportMove, untoldMove } from "./deviceMove";
import { checkKeys, hasKeys, spreadNewKey } from "./keyCheck";
import { restoreSsBlockSetting } from "./screenshotPolicy";

export interface Admission {
  record: SignedInRecord;
  /** The password digest that the server accepted. */
  password: string;
  /** Absent in a quick login, which asks for it afterwards. */
  pin?: string;
  move?: DeviceMove;
}

/** A request that gets no answer is sent once more. */
async function obtainUserToken(userNumber: string, password: string) {
  await apiService.setAPIInstance();
  const ask = () => apiService.nodeAuth({ userNumber, password });
  const reply = await ask().catch(ask);
  if (reply.status === "error") throw new RefusalError(reply.data);
  return reply;
}

/** A move that an earlier sign-in left unfinished. It erases nothing before its owner was asked again. */
function interruptedMove(userNumber: string): DeviceMove | undefined {
  const move = untoldMove(userNumber);
  return move && { ...move, storedAt: 0 };
}

/** What can't be told here, the home screen tells by the note that stays. */
async function finishMove(userNumber: string, token: string, held?: DeviceMove): Promise<void> {
  const move = held ?? interruptedMove(userNumber);
  if (!move) return;
  rememberMove(userNumber, move);
  await apiService.setNodeApiInstance(token);
  await tolerate("Telling the other device", reportMove(userNumber, move));
}

/** A quick login proves nothing new, so it leaves these as this device had them. */
function keptByQuickLogin(row: Corvel | null): Corvel {
  if (!row) return {};
  const { stealthWipeout, hideDS, hideQuon } = row;
  return { stealthWipeout, hideDS, hideQuon };
}

function adoptPreferences(userNumber: string): void {
  prefs.REQUIRE_FRIENDS.set(true);
  // The picture tour is for newcomers.
  prefs.WHAT_NEW_22_MODAL.set(true);
  // Keys that have just been checked need none of the one-time change after an update.
  getNewUpdateFetchDetails(userNumber);
}

async function storeAccount({ record, password, pin }: Admission, token: string): Promise<void> {
  const { userNumber } = record;
  // Before anything is saved: the server's record would write its own key into the row.
  const row = await dbService.getUserByYarvoNumber(userNumber);
  const keys = await checkKeys(row, record.publicKey);
  if (keys.isNew) {
    await forgetUntoldReversePin(userNumber);
    // Should a kill come before the friends have heard, the next connection finishes the change.
    await writeKeyPair(secrets.pendingKeypair.of(userNumber), keys);
    // Another phone may have given up what this one has stored, or lack files of it, so it is to be stored anew.
    backupPrefs.lastState.of(userNumber).remove();
  }
  // Earlier releases noted whole seconds.
  const pinChangedAt = Math.floor(numberFrom(pinChangeOf(record).changedPinDT));
  if (pinChangedAt > numberFrom(row?.changedPinDT)) await forgetFormerErasures(userNumber);
  // A phone that comes back to the account has missed what was erased on the other one, too.
  if (keys.isNew || !(await dbService.getRememberAccount(userNumber))) {
    prefs.isFirstTimeLogin.of(userNumber).set(true);
  }
  prefs.DEVICES_UNKNOWN.of(userNumber).set(true);
  // Should a kill come before the backup was offered, the next start offers it.
  backupPrefs.isLoginSettled.of(userNumber).set(false);

  await proceedUser({
    // Signing the same account out just now has voided the token that came with the record.
    record: { ...record, authToken: token },
    digitPin: pin ? [...pin] : undefined,
    password,
    token,
    localUser: { ...row, ...keys },
    deferSocket: true,
  });
  assertStillCurrent(userNumber);
  if (keys.isNew) await spreadNewKey(userNumber, keys.publicKey);
  assertStillCurrent(userNumber);
  await corvelService.set({
    ...(!pin && keptByQuickLogin(row)),
    pinDisabled: false,
    syncFriends: true,
  });
}

async function open(admission: Admission): Promise<boolean> {
  const { userNumber, publicKey, ssPolicy } = admission.record;
  refuseDuringCall();
  const obtainToken = () => obtainUserToken(userNumber, admission.password);
  // Obtained first, since the sign-out takes an account from its linked devices too. A sign-out of
  // the same account would void the token.
  const isSameAgain = currentUserNumber() === userNumber;
  const early = isSameAgain ? undefined : await obtainToken();
  refuseDuringCall();
  // Whoever is cut off from here on may not know his Quon by heart. Once the account is here, the offer ends.
  const offered = dbService.updateRememberAccount(userNumber, true);
  await tolerate("Offering the account on the start page", offered);
  // Linked devices that were signed out would erase their chats, though the account stays on this phone.
  await makeWay(isSameAgain ? { takesOthers: false } : {});
  // Asked here, in this sign-in's turn: another may have ended since it began. A typed PIN can't be taken along.
  if (!admission.pin) {
    await onFreshPage({ account: userNumber, pinLength: pinLengthOf(admission.record) });
  }
  await apiService.setAPIInstance();
  await erasuresEnded(userNumber);
  await requireErased(userNumber);
  const isProven = Boolean(admission.pin);
  if (!isProven && !hasKeys(await dbService.getUserByYarvoNumber(userNumber), publicKey)) {
    return false;
  }
  const { data: token, newPin } = early ?? (await obtainToken());
  await finishMove(userNumber, token, admission.move);
  try {
    await storeAccount(admission, token);
    await removeReversePinApplied();
    assertStillCurrent(userNumber);
    // A removal that keeps failing no longer means the account as it is now.
    prefs.REMOVAL_OWED.of(userNumber).remove();
    // The PIN may have been changed on another device since it was typed here.
    followPin(newPin);
  } catch (error) {
    await signoutProcess({ isSilent: true, showLastUser: true });
    await apiService.setAPIInstance();
    throw error;
  }
  adoptPreferences(userNumber);
  await tolerate("Restoring the screenshot policy", restoreSsBlockSetting(ssPolicy, userNumber));
  globalState.isFromLogin = true;
  // The official account's chat may come out of a backup, which holds nobody's name, and the
  // account is no contact.
  const official = checkFriendAndSave(OFFICIAL_NUMBERS.marketing);
  inBackground("Naming the official account", official);
  return true;
}

/**
 * Signs out whoever is signed in, and makes this account the current one. What fails after that leaves
 * nobody signed in: half a session might hold a key that the server has never heard of. So does a stored password,
 * with false, where the account's keys aren't here: new ones take its linked devices away, so they need the PIN.
 */
export const openSession = (admission: Admission): Promise<boolean> =>
  inSignInTurn(() => open(admission));
