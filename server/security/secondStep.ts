/** The app finishes signing in before it asks for the mailed code. What it asks for meanwhile waits. */
import type { Context } from "../context";
import { refuse } from "../refusal";
import { type DeviceRef, holdsAccount, mayUseAccount, type NewPin } from "../store/devices";
import { replaceSecret } from "./credentials";
import { handleOf } from "./deviceHandle";
import type { Asker } from "./lookups";
import {
  admitCandidate,
  endSession,
  type Session,
  sendCandidatesAway,
  unlinkDevice,
} from "./sessions";

const NOTHING_DEFERRED = { publicKey: "", toErase: "", newPin: null, isCodeForPin: false };

/** Nobody hands the linked devices the new pair of keys, so they could read nothing more. */
function replaceKey(context: Context, account: string, publicKey: string): void {
  const { store } = context;
  if (publicKey === store.accounts.get(account).publicKey) return;
  store.transaction(() => {
    store.accounts.setPublicKey(account, publicKey);
    for (const device of store.devices.linkedTo(account)) unlinkDevice(context, device);
  });
}

export function announceKey(context: Context, session: Session & Asker, publicKey: string): void {
  const { store, events } = context;
  const { account, standing } = session;
  const isOther = publicKey !== store.accounts.get(account).publicKey;
  // The account's phone would keep the old pair, and could read nothing more either.
  if (isOther && store.devices.find(session)?.role === "linked") refuse("not_allowed");
  if (standing !== "full") {
    store.devices.defer(session, { publicKey });
    return;
  }
  if (!isOther) return;
  replaceKey(context, account, publicKey);
  events.emit("keyChanged", session);
}

/**
 * Decides what to tell the devices that have lost the account to `claim`, and returns the function
 * that tells them. Call that after the commit, since they erase their data. `toErase` names the
 * device to erase, or is empty.
 */
export function settleMove(
  { store, events }: Context,
  claim: DeviceRef,
  toErase: string,
): () => void {
  const { account } = claim;
  store.devices.setLastSeen(claim, Date.now());
  const replaced = store.devices.all(account).filter(({ role }) => role === "replaced");
  const moves = replaced.map((device) => {
    const { udid } = device;
    const clearData = device.clearData || toErase === udid || toErase === handleOf(udid);
    store.devices.setClearData(device, clearData);
    return { account, udid, newUdid: claim.udid, clearData };
  });
  return () => {
    for (const move of moves) events.emit("deviceMoved", move);
  };
}

/**
 * For a forgotten PIN that was replaced by a proof. Until the mailed code has come it counts on this device alone,
 * which is let in nowhere: whoever has found the locked phone may have the proof as well.
 */
export function deferPin(context: Context, device: DeviceRef, newPin: NewPin): void {
  const { devices, secrets } = context.store;
  context.store.transaction(() => {
    const own = devices.find(device);
    const isCodeForPin = mayUseAccount(own) || own?.deferred.isCodeForPin === true;
    if (!holdsAccount(own)) admitCandidate(context, device);
    // Its owner may have asked for one to sign in, and doesn't know of this PIN.
    secrets.removeCode(device, "secondStep");
    devices.setSecondStepPending(device, true);
    devices.defer(device, { newPin, isCodeForPin });
  });
  context.events.emit("standingsChanged", device);
}

/** Its owner has typed the account's own PIN there. So he needs no other, nor the code that is owed for that alone. */
export function endDeferredPin({ store, events }: Context, device: DeviceRef): void {
  const { newPin, isCodeForPin } = store.devices.find(device)?.deferred ?? {};
  if (!isCodeForPin) {
    if (newPin) store.devices.defer(device, { newPin: null });
    return;
  }
  store.transaction(() => {
    store.devices.setSecondStepPending(device, false);
    // Whoever has chosen the PIN may have asked for the rest.
    store.devices.defer(device, NOTHING_DEFERRED);
  });
  events.emit("standingsChanged", device);
  events.emit("secondStepPassed", device);
}

/** `named` may hold a token, which lasts until the device has renewed it with a new PIN. */
export function passSecondStep(context: Context, named: DeviceRef & { token?: string }): void {
  const { store, events } = context;
  const device = store.devices.find(named);
  // The phone's new key, which waited too, may just have unlinked it.
  if (!device?.secondStepPending || device.role === "replaced") return;
  const { account, role } = device;
  const { publicKey, toErase, newPin } = device.deferred;
  const tellReplaced = store.transaction(() => {
    store.devices.setSecondStepPending(device, false);
    store.devices.defer(device, NOTHING_DEFERRED);
    if (newPin) replaceSecret(context, named, { kind: "pin", ...newPin, isForgotten: true });
    if (role === "candidate") store.devices.makePrimary(device);
    const tell = role === "linked" ? null : settleMove(context, device, toErase);
    // An earlier release also put aside what a linked device had made for itself.
    if (publicKey && role !== "linked") replaceKey(context, account, publicKey);
    return tell;
  });
  tellReplaced?.();
  if (newPin) events.emit("standingsChanged", device);
  events.emit("secondStepPassed", device);
}

/** Whoever was waiting to take the account over must sign in again: the owner never let him in. */
export function switchSecondStepOff(context: Context, account: string): void {
  const { store, events } = context;
  store.transaction(() => {
    store.accounts.update(account, { twoStepEmail: "" });
    sendCandidatesAway(store, account);
  });
  events.emit("standingsChanged", { account });
  for (const device of store.devices.holding(account)) {
    // Else a PIN that nobody has confirmed would take the place of the owner's.
    if (device.deferred.newPin) {
      store.devices.defer(device, { newPin: null });
      endSession(context, device);
    }
    passSecondStep(context, device);
  }
}
