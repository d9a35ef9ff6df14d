import { setTimeout as delay } from "node:timers/promises";
import { LAST_BACKUP_MS } from "@/wire/socket/moving";
import type { Context } from "../../context";
import { type Device, type DeviceRef, holdsAccount } from "../../store/devices";

/**
 * Whether the PIN opens the stored backup no more, since it took the place of a forgotten one. That holds until the new
 * one is typed on a phone that has the backup's key.
 */
export function needsWords({ store }: Context, next: DeviceRef): boolean {
  const backup = store.backups.find(next.account);
  if (!backup?.isEnabled || !backup.lastCreated || !backup.recoveryPhrase) return false;
  // One that waits for the mailed code takes the key under the old PIN away as it moves the account.
  return !backup.cloudPassword || Boolean(store.devices.find(next)?.deferred.newPin);
}

/**
 * Whether `loser` is the phone that has the backup's key, and wraps it under the new PIN once that is entered there.
 * One that waits for the mailed code would be a wrong PIN to it.
 */
export function needsNewPinThere(context: Context, next: DeviceRef, loser: Device): boolean {
  const isWaiting = Boolean(context.store.devices.find(next)?.deferred.newPin);
  return loser.role === "primary" && loser.owesNewPin && !isWaiting && needsWords(context, next);
}

/**
 * A phone that takes an account over finds there what is in the backup, so the one that has the account stores the rest
 * first. Resolves once it has, or has had its time, with whether all is known to be stored. Never rejects: a fault here
 * must keep nobody out.
 *
 * Each candidate that takes the account over waits for that. Whoever has yet to decide can ask as often as he likes, so
 * those backups are limited. If he wants to erase what is there, that phone is asked even where backup is off: it may
 * have nothing.
 */
export async function lastBackup(
  context: Context,
  next: DeviceRef,
  { toErase = false, isUndecided = false } = {},
): Promise<boolean> {
  const { store, settings, limiter, events, underWay } = context;
  const { account } = next;
  try {
    const phone = store.devices.primaryOf(account);
    const isWanted = toErase || store.backups.find(account)?.isEnabled;
    if (!phone || holdsAccount(store.devices.find(next)) || !isWanted) return false;
    if (toErase || isUndecided) {
      if (!limiter.hasLeft("lastBackups", account)) return false;
      limiter.count("lastBackups", account);
    }
    const patience = delay(LAST_BACKUP_MS, undefined, { signal: underWay.stopping, ref: false });
    const answer = new Promise<boolean>((onEnd) =>
      events.emit("moveAhead", { account, udid: phone.udid, onEnd }),
    );
    const isUnknown = () => false;
    return await Promise.race([answer, patience.then(isUnknown, isUnknown)]);
  } catch (error) {
    settings.reportFault("Waiting for a last backup", error);
    return false;
  }
}
