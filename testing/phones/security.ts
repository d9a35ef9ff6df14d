/*
 * Sets up phones with a PIN lock and works that lock. openGuarded passes load to openGuardedWith,
 * which registers an account with `PIN` and then adds the PIN's hash and digits to the phone's
 * record. The two switchOn functions turn on a reverse or a decoy PIN, on the server first and
 * then in that record, and enter tries a PIN against the result.
 */
import { type Typed, typed } from "@/core/typed";
import { createHash } from "@/wire/digest";
import type { TestServer } from "../network/server";
import { load as loadChatter } from "./chatting";
import { befriend, type Messenger, openMessenger, openServer } from "./messenger";

export const PIN = typed("2580");
/**
 * Has to stay `PIN` read backwards: 2580 gives 0852. The decoy and the wrong PIN have four digits
 * as well, but match neither of these.
 */
export const REVERSE_PIN = typed("0852");
export const DECOY_PIN = typed("1111");
export const WRONG_PIN = typed("9999");

export async function load() {
  const chatter = await loadChatter();
  const { alertRequests } = await import("@/core/alerts");
  const { EListners } = await import("@/core/channels");
  const { emitLocalEvent, subscribeTo } = await import("@/core/events");
  const { isAppLocked, isConcealing } = await import("@/core/appLock");
  const { eraseChatForMe } = await import("@/messaging/control/chats/erasing");
  const entries = await import("@/services/lock/entries");
  const lock = await import("@/services/lock/lock");
  const { securityOperations } = await import("@/services/security");
  const { sessionOperations } = await import("@/services/session");
  const { retentionOperations } = await import("@/services/retention");
  const { finishOwedErasures, requireErased } = await import("@/services/erasing/erase");

  /** Every request to change the screen, oldest first. */
  const navigations: object[] = [];
  // Subscribed while the phone loads, so that requests made during its sign-in are noted too. A
  // restart runs load again and begins a new, empty list.
  subscribeTo(EListners.navigationListner, (request) => navigations.push(request));
  // Where two of these bring the same name, the later one wins.
  return {
    ...chatter,
    ...{ emitLocalEvent, subscribeTo, eraseChatForMe, isAppLocked, isConcealing, navigations },
    ...entries,
    ...lock,
    ...securityOperations,
    ...sessionOperations,
    ...retentionOperations,
    ...{ finishOwedErasures, requireErased },
    alerts: () => alertRequests.get().map(({ message }) => message),
  };
}

/** A phone that chats, and has a PIN lock. */
export type Guarded = Messenger<Awaited<ReturnType<typeof load>>>;

/** Opens a phone that is signed in with `PIN`, remembered on its device, and not locked yet. */
export function openGuarded(server: TestServer, name = "Ada"): Promise<Guarded> {
  return openGuardedWith(server, load, name);
}

/** For tests that need more of the app than `load` brings. */
export async function openGuardedWith<Modules extends Awaited<ReturnType<typeof load>>>(
  server: TestServer,
  loadMore: () => Promise<Modules>,
  name = "Ada",
): Promise<Messenger<Modules>> {
  const phone = await openMessenger(server, name, { load: loadMore, pin: PIN });
  // Signing in leaves both fields unset. They have to be in the record before the next line hands
  // it over to be remembered. The digits are stored one by one, as 2, 5, 8, 0.
  await phone.corvelService.set({ pin: await createHash(PIN), digitPin: [...PIN] });
  await phone.dbService.addRemeberAccount(phone.corvelService.get());
  return phone;
}

export async function guardedFriends() {
  const server = await openServer();
  const ada = await openGuarded(server, "Ada");
  const ben = await openGuarded(server, "Ben");
  await befriend(ada, ben);
  return { server, ada, ben };
}

export async function switchOnReversePin(phone: Guarded): Promise<void> {
  await phone.apiService.reversePinToggle({ Reversepin: true });
  // No second PIN is stored, only this flag.
  await phone.corvelService.set({ isReversePinEnabled: true });
}

export async function switchOnDecoyPin(phone: Guarded, pin = DECOY_PIN): Promise<void> {
  const decoyPin = await createHash(pin);
  // The first hash is that of the PIN in use, the same value that openGuardedWith stored, so the
  // phone must still have `PIN`. The phone later records the very decoy hash sent here.
  await phone.apiService.updateDecoyPin(await createHash(PIN), decoyPin);
  await phone.apiService.updateUser({ IsEnticeKey: true });
  await phone.corvelService.set({ isDecoyPinEnabled: true, decoyPin });
}

/** Locks the phone and enters `pin`. Resolves with whether the lock lifted, once a reverse PIN has erased the chats. */
export async function enter(phone: Guarded, pin: Typed, dontAsk = false): Promise<boolean> {
  // Runs at each call, so a phone fresh from openGuarded can be passed in as it is.
  phone.checkSixDigit();
  const { isAccepted } = await phone.handlePinCallback(pin, dontAsk);
  await phone.chatsErased();
  return isAccepted;
}
