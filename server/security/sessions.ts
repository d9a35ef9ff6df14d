import type { Context } from "../context";
import { refuse, unauthorised } from "../refusal";
import type { Store } from "../store";
import { type Device, type DeviceRef, holdsAccount, mayUseAccount } from "../store/devices";
import { DAY, HOUR } from "../time";

/**
 * How many devices are kept that wait to take an account over, or have lost it. Those may still have its chats, and be
 * found after years.
 */
const BYSTANDERS_KEPT = { candidate: 10, replaced: 100 };
/** A device keeps its place, or all that waits for it, for so long, however much that is. */
const KEPT_WHILE_AWAY = 30 * DAY;

/**
 * What a token is good for at this moment. All but `full` open only the few doors that name them:
 * `secondStep` waits for the mailed code, `moved` may only learn that the account has left it,
 * `closed` takes its leave, and `recovery` sets one new password.
 */
export type Standing = "full" | "secondStep" | "moved" | "closed" | "recovery";

export interface Session extends DeviceRef {
  standing: Standing;
}

/** Null for a token that is unknown, has run out, or belongs to someone who is blocked. */
export function findSession(store: Store, token: string): Session | null {
  const holder = store.tokens.find(token);
  if (!holder || holder.kind === "device") return null;
  const { account, udid } = holder;
  const { state } = store.accounts.get(account);
  if (state === "blocked" || store.devices.isBlocked(udid)) return null;
  const session = (standing: Standing) => ({ account, udid, standing });
  if (holder.kind === "recovery") return state === "active" ? session("recovery") : null;

  const device = store.devices.find(holder);
  if (!device) return null;
  // Even if the token is outdated: a lost phone must still learn that it is to erase its data.
  if (device.role === "replaced") return session("moved");
  if (holder.state === "outdated") return null;
  if (state === "closed") return holdsAccount(device) ? session("closed") : null;
  return session(mayUseAccount(device) ? "full" : "secondStep");
}

/**
 * For what is changed after a wait, as for a hash. Meanwhile another phone may have taken the account over, or its owner
 * have changed his PIN.
 */
export function requireSameStanding(
  store: Store,
  { token, standing }: Session & { token: string },
): void {
  if (findSession(store, token)?.standing !== standing) throw unauthorised();
}

function removeDevice(store: Store, device: DeviceRef): void {
  store.tokens.revokeForDevice(device);
  store.devices.remove(device);
}

/** For a device that has passed the PIN or the password and doesn't hold the account. */
export function admitCandidate({ store, events }: Context, newcomer: DeviceRef): void {
  const { account } = newcomer;
  const newPin = store.devices.find(newcomer)?.deferred.newPin;
  store.transaction(() => {
    removeDevice(store, newcomer);
    for (const [role, most] of Object.entries(BYSTANDERS_KEPT)) {
      const devices = store.devices.all(account).filter((device) => device.role === role);
      // Last those that have yet to hear that they are to erase themselves.
      const inOrder = devices.toSorted((one, other) => +one.clearData - +other.clearData);
      for (const device of inOrder.slice(0, -most)) removeDevice(store, device);
    }
    store.devices.setRole(newcomer, "candidate");
    if (newPin) store.devices.defer(newcomer, { newPin });
  });
  events.emit("standingsChanged", { account });
}

/**
 * Ends the wait of devices that want to take the account over. `exceptUdid` has just proven the
 * account and needn't ask again.
 */
export function sendCandidatesAway(store: Store, account: string, exceptUdid?: string): void {
  for (const device of store.devices.all(account)) {
    if (device.role === "candidate" && device.udid !== exceptUdid) removeDevice(store, device);
  }
}

/**
 * For a device that has shown the password. A candidate takes over, unless it owes a mailed code. With the
 * token that it has had so far, it goes on with its session.
 */
export function startSession(
  { store, events }: Context,
  device: DeviceRef,
  former?: string,
): string {
  const { account, udid } = device;
  const { token, isTaken } = store.transaction(() => {
    const { role } = store.devices.find(device) ?? refuse("device_unknown");
    const isCandidate = role === "candidate";
    const owesCode = isCandidate && store.accounts.get(account).profile.twoStepEmail !== "";
    if (isCandidate) store.devices.setSecondStepPending(device, owesCode);
    const isTaken = isCandidate && !owesCode;
    if (isTaken) store.devices.makePrimary(device);
    store.devices.setSignedIn(device, true);
    store.devices.finishLink(device);
    const issued = store.tokens.issue({ kind: "user", account, udid, former });
    store.tokens.revokeOutdated(device);
    return { token: issued, isTaken };
  });
  events.emit("standingsChanged", { account });
  if (isTaken) events.emit("accountTaken", { account });
  return token;
}

/**
 * The device keeps its place and its inbox, and may come back with the password. Unless its owner has logged out there,
 * `staysHeld` has him asked on his next phone what becomes of the chats on this one.
 */
export function endSession(
  { store, events }: Context,
  device: DeviceRef,
  { staysHeld = false } = {},
): void {
  store.transaction(() => {
    store.tokens.revokeForDevice(device);
    if (!staysHeld) store.devices.setSignedIn(device, false);
    store.pushAddresses.remove(device);
  });
  events.emit("sessionEnded", device);
}

/** Signs a device out at its own request, which may arrive after somebody has signed in there again. */
export function leaveSession(
  context: Context,
  session: DeviceRef & { token: string },
  how: { staysHeld?: boolean },
): void {
  const { tokens, transaction } = context.store;
  // In one: without its token, the device could never ask for the rest, and would go on getting pushes.
  transaction(() => {
    const hasReturned = tokens.revokeSession(session, session.token);
    if (!hasReturned) endSession(context, session, how);
  });
}

/** Takes a linked device's rights. Its token is good for nothing more but to hear of this. */
export function unlinkDevice({ store, events }: Context, device: DeviceRef): void {
  store.transaction(() => {
    store.devices.setRole(device, "replaced");
    // Both here, and not when the device is told to sign out, since the server may stop before that. A device that
    // finds anything else waiting would never learn that it was unlinked.
    store.devices.setClearData(device, true);
    store.devices.emptyBox(device);
  });
  events.emit("deviceUnlinked", device);
}

export const isLongAway = ({ connected, lastSeen }: Device): boolean =>
  !connected && lastSeen !== null && lastSeen < Date.now() - KEPT_WHILE_AWAY;

/**
 * A laptop that lies in a drawer would in the end use up the space of all who write to its account, and of
 * the account itself. Linked anew, it gets the newest of each chat, as long as there is a device that has them.
 */
export function unlinkLongAway(context: Context, account: string): void {
  const { devices } = context.store;
  if (devices.holding(account).every(isLongAway)) return;
  for (const device of devices.linkedTo(account).filter(isLongAway)) unlinkDevice(context, device);
}

/**
 * Whether the owner has ordered elsewhere that this device erase the account. What waits for a replaced device can
 * only be the sign-out of one that was unlinked.
 */
export function isToErase({ devices, inbox }: Store, named: DeviceRef): boolean {
  const device = devices.find(named);
  return device?.role === "replaced" && (device.clearData || inbox.countFor(device) > 0);
}

/**
 * Whether a device that is to leave the account has held it again since, as only we can have forgotten: we were put back
 * to an earlier copy. It may have carried out an order to erase itself already, and would do so once more. `servedAt` is
 * when it was last shown the account's chats.
 */
export function hasReturnedSince({ devices }: Store, named: DeviceRef, servedAt = 0): boolean {
  const { role, lastSeen } = devices.find(named) ?? {};
  return role === "replaced" && Boolean(lastSeen) && servedAt > Number(lastSeen) + HOUR;
}

/** The device no longer has anything to do with the account. */
export function forgetDevice({ store, events }: Context, device: DeviceRef): void {
  store.transaction(() => removeDevice(store, device));
  events.emit("sessionEnded", device);
}
