import type { Context } from "../context";
import { refuse, unauthorised } from "../refusal";
import type { Store } from "../store";
import { type Device, type DeviceRef, holdsAccount } from "../store/devices";
import type { Profile } from "../store/profile";
import type { Guesser } from "./attempts";
import type { Patient } from "./hashing";
import { findSession, forgetDevice, sendCandidatesAway, unlinkDevice } from "./sessions";

export interface PinPair {
  PIN: string;
  RPIN: string;
}

/** The hashes that stand for a PIN, and for the password made from it where one is given. */
export function hashPin(
  { hasher }: Context,
  owner: Patient,
  { PIN: pin, RPIN: reversedPin }: PinPair,
  password?: string,
): Promise<{ pin: string; reversedPin: string; password?: string }> {
  const secrets = { pin, reversedPin, ...(password ? { password } : {}) };
  return hasher.hashTogether(owner, secrets);
}

export interface Changer extends Guesser {
  /** Absent where a proof, and not a token, allows the change. */
  token?: string;
}

interface Change {
  kind: "pin" | "password";
  hashes: { pin?: string; reversedPin?: string; password?: string };
  profile: Partial<Profile>;
  /** The owner has forgotten the old secret and proven himself in another way. */
  isForgotten?: boolean;
}

/**
 * The backup's key also lies here wrapped under the old PIN, which whoever signs in with the new one could
 * find by trying. The recovery phrase still opens the backup, and a phone that has the key wraps it anew.
 */
function forgetKeyUnderPin({ backups }: Store, account: string): void {
  if (backups.find(account)) backups.save(account, { cloudPassword: "" });
}

/** For a change that a token allows. */
export function requireNewest(store: Store, { token }: Changer): void {
  if (token === undefined) return;
  // While the new secret was being hashed, another change may have ended this token, or another phone taken over.
  const standing = findSession(store, token)?.standing;
  if (!standing || standing === "moved" || standing === "closed") refuse("expired");
  // A phone that heard nothing of this change has renewed since, and so learnt that the old secret holds.
  if (!store.tokens.isNewest(token)) throw unauthorised();
}

/**
 * Ends all that the old secret has won. The changer's own token lasts until its device renews with
 * the new secret: if the answer is lost, that token is all the phone has to learn of the change.
 */
export function changeSecret(context: Context, changer: Changer, change: Change): void {
  const { store, events } = context;
  requireNewest(store, changer);
  replaceSecret(context, changer, change);
  events.emit("standingsChanged", { account: changer.account });
}

/**
 * For a PIN that waited for the mailed code. Whoever doesn't hold the account has his place by that alone: he would take it
 * over without a PIN, and find the backup's key as the owner's has wrapped it.
 */
function voidNewPin(context: Context, device: Device): void {
  if (holdsAccount(device)) context.store.devices.defer(device, { newPin: null });
  else forgetDevice(context, device);
}

/** A decoy of another length than the new PIN can no longer be typed, and ends. */
function endDecoyBeside(
  { accounts }: Store,
  account: string,
  newLength?: Profile["pinStatus"],
): void {
  const { isEnticeKey, pinStatus } = accounts.get(account).profile;
  if (isEnticeKey && pinStatus === newLength) return;
  accounts.update(account, { isEnticeKey: false, enticeKey: "" });
}

/** The change itself, for whoever has been allowed it, and tells of it. */
export function replaceSecret(
  context: Context,
  { account, udid, token }: DeviceRef & Pick<Changer, "token">,
  change: Change,
): void {
  const { store } = context;
  const formerReversedPin = store.secrets.hashOf(account, "reversedPin") ?? "";
  store.transaction(() => {
    store.secrets.save(account, change.hashes);
    store.secrets.forgiveAllAttempts(account, change.kind);
    if (change.kind === "pin") store.secrets.forgiveAllAttempts(account, "chosenPin");
    if (change.kind === "pin") endDecoyBeside(store, account, change.profile.pinStatus);
    store.accounts.update(account, change.profile);
    if (change.kind === "pin") {
      store.devices.oweNewPin({ account, udid }, formerReversedPin, change.isForgotten);
    }
    store.tokens.outdate(account, token);
    store.backupObjects.endSessions(account);
    if (change.isForgotten) forgetKeyUnderPin(store, account);
    sendCandidatesAway(store, account, udid);
    // Whoever knew the old one may be linking a device of his own, and it would stay in.
    const linked = store.devices.linkedTo(account);
    const joining = linked.filter((device) => device.linkingSince !== null && device.udid !== udid);
    for (const device of joining) unlinkDevice(context, device);
    // A PIN that still waits for a mailed code is older than this, and so is the password made from it.
    for (const device of store.devices.all(account)) {
      const { newPin } = device.deferred;
      if (!newPin) continue;
      const { password: _, ...hashes } = newPin.hashes;
      if (change.kind === "pin" || newPin.provenBy === "password") voidNewPin(context, device);
      else store.devices.defer(device, { newPin: { ...newPin, hashes } });
    }
  });
}

/** For a phrase, or answers, that the owner replaces: whoever knew them may have begun with a new PIN. */
export function endProofsBy(
  context: Context,
  means: "phrase" | "questions",
  account: string,
): void {
  const { devices, tokens } = context.store;
  tokens.endRecoveries(account);
  for (const device of devices.all(account)) {
    if (device.deferred.newPin?.provenBy === means) voidNewPin(context, device);
  }
}
