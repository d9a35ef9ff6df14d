import type { Context } from "../context";
import type { Store } from "../store";
import { holdsAccount } from "../store/devices";
import type { Claim } from "./guard";

/**
 * What a token is good for at this moment. All but `full` open only the few doors that name them:
 * `secondStep` waits for the mailed code, `moved` may only learn that the account has left it,
 * `closed` takes its leave, and `recovery` sets one new password.
 */
export type Standing = "full" | "secondStep" | "moved" | "closed" | "recovery";

export interface Session extends Claim {
  standing: Standing;
}

/** Null for a token that is unknown, has run out, or belongs to someone who is blocked. */
export function findSession(store: Store, token: string): Session | null {
  const holder = store.tokens.find(token);
  if (!holder || holder.kind === "device") return null;
  const { account, udid } = holder;
  const { state } = store.accounts.get(account);
  if (state === "blocked" || store.devices.isBlocked(udid)) return null;
  if (holder.kind === "recovery") {
    return state === "active" ? { account, udid, standing: "recovery" } : null;
  }

  const device = store.devices.find(account, udid);
  if (!device) return null;
  if (!holdsAccount(device)) return { account, udid, standing: "moved" };
  if (state === "closed") return { account, udid, standing: "closed" };
  return { account, udid, standing: device.secondStepPending ? "secondStep" : "full" };
}

/** For a device that has proved itself. A candidate takes the account over here. */
export function startSession(store: Store, { account, udid }: Claim): string {
  return store.transaction(() => {
    const role = store.devices.find(account, udid)?.role;
    if (role === "candidate") store.devices.makePrimary(account, udid);
    store.devices.setSignedIn(account, udid, true);
    return store.tokens.issue({ kind: "user", account, udid });
  });
}

/** The device keeps its place and its inbox, and may come back with the password. */
export function endSession({ store, events }: Context, { account, udid }: Claim): void {
  store.transaction(() => {
    store.tokens.revokeForDevice(account, udid);
    store.devices.setSignedIn(account, udid, false);
    store.devices.describe(account, udid, { deviceToken: "" });
  });
  events.emit("sessionEnded", { account, udid });
}

/** The device no longer has anything to do with the account. */
export function forgetDevice({ store, events }: Context, { account, udid }: Claim): void {
  store.transaction(() => {
    store.tokens.revokeForDevice(account, udid);
    store.devices.remove(account, udid);
  });
  events.emit("sessionEnded", { account, udid });
}
