import { setTimeout as delay } from "node:timers/promises";
import { LAST_BACKUP_MS } from "@/wire/socket/moving";
import type { Context } from "../../context";
import { type DeviceRef, holdsAccount } from "../../store/devices";

/**
 * A phone that takes an account over finds there what is in the backup, so the one that has the account stores the rest
 * first. Resolves once it has, or has had its time. Never rejects: a fault here must keep nobody out.
 *
 * Each candidate that takes the account over waits for that. Whoever has yet to decide can ask as often as he likes, so
 * those backups are limited.
 */
export async function lastBackup(context: Context, next: DeviceRef): Promise<void> {
  const { store, settings, limiter, events, underWay } = context;
  const { account } = next;
  try {
    const phone = store.devices.primaryOf(account);
    const own = store.devices.find(next);
    if (!phone || holdsAccount(own) || !store.backups.find(account)?.isEnabled) return;
    if (own?.role !== "candidate") {
      if (!limiter.hasLeft("lastBackups", account)) return;
      limiter.count("lastBackups", account);
    }
    const patience = delay(LAST_BACKUP_MS, undefined, { signal: underWay.stopping, ref: false });
    const stored = new Promise<void>((onStored) =>
      events.emit("moveAhead", { account, udid: phone.udid, onStored }),
    );
    await Promise.race([stored, patience.catch(() => {})]);
  } catch (error) {
    settings.reportFault("Waiting for a last backup", error);
  }
}
