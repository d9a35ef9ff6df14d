/**
 * Changes the PIN or password of the signed-in account. The new secret is kept from before it is
 * sent until this phone has stored it. So whatever interrupts the change, the phone still learns
 * which secret the server has.
 */

import { apiService } from "@/api";
import { isWrongSecret, RefusalError } from "@/api/errors";
import { formerPinOf, pendingSecret, type SecretChange } from "@/api/pendingSecret";
import { failWhileConcealing } from "@/api/requests/userForms";
import { alertFailure } from "@/api/tellFailure";
import { askOnceReachable, isUnanswered } from "@/api/undecided";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { createKeyedQueue } from "@/core/async/serial";
import { followPin, forgetChangedPin, ownChangeIn } from "@/core/changedPin";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs, secrets } from "@/core/prefs";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { emitChangePinSync } from "@/messaging/telling/ownDevices";
import { passwordDigest } from "@/wire/digest";
import { ExpectedError } from "@/wire/expected";
import { forgetGuesses } from "./guesses";
import { pinStatusOf } from "./ownPin";
import { digestsOf } from "./pinMeaning";
import { forgetFormerReversePin } from "./untoldReversePin";

/** One change at a time, since the next one builds on its outcome. */
const inTurn = createKeyedQueue();

/** False when it holds for this run, but not on disk. The next start then finds it among the pending. */
async function store(change: SecretChange): Promise<boolean> {
  const { pin } = change;
  // Ahead of the rest, since it looks at the PIN that was here until now.
  const forgetting = pin !== undefined && forgetFormerReversePin(currentUserNumber(), pin);
  // What was heard of another PIN until now is older than this one. What the next token tells is newer.
  if (pin !== undefined) forgetChangedPin();
  const storing = corvelService.set(change).then(() => true);
  const isStored = tolerate("Saving the new PIN or password", storing, false);
  if (forgetting) await tolerate("Forgetting a former reverse PIN", forgetting);
  return isStored;
}

/** Notes when this PIN was chosen, by which the phone tells later ones from it. */
async function noteChangeAsOwn(account: string): Promise<void> {
  const { data: server } = await apiService.getUserDetail();
  if (currentUserNumber() !== account) return;
  // The word of a still newer PIN may have come before this change was settled, and gone with the older ones.
  followPin(server.newPin);
  await corvelService.set(ownChangeIn(server));
}

/** The steps after a new PIN. False if the next start has to repeat them. */
async function followNewPin(
  account: string,
  change: SecretChange,
  formerPin?: string,
): Promise<boolean> {
  if (currentUserNumber() !== account) return false;
  // The lock may be waiting for an entry of the old length.
  if (globalState.showedPinModal) emitLocalEvent(EListners.pinUpdatedFromVemmo);
  const pinStatus = pinStatusOf(change.digitPin?.join("") ?? "");
  inBackground("Telling the other devices", emitChangePinSync({ pinStatus }));
  backupEngine.tell("Renewing the backup's keys", (backup) => backup.onPinChanged(formerPin));
  if (change.isDecoyPinEnabled === false) prefs.DECOY_PIN_DISABLED_POPUP.of(account).set(true);
  const noted = noteChangeAsOwn(account).then(() => true);
  return tolerate("Noting the change", noted, false);
}

async function finish(
  account: string,
  change: SecretChange,
  isStored: boolean,
  formerPin?: string,
): Promise<void> {
  const isDone = change.pin === undefined || (await followNewPin(account, change, formerPin));
  if (isStored && isDone) await tolerate("Forgetting the change", forget(account));
}

const forget = (account: string) => secrets.pendingSecret.of(account).remove();

/** Asks by a route that phones use by themselves, where a wrong PIN doesn't count as a guess. */
export async function isServersPin(digest: string): Promise<boolean> {
  const question = { usernumber: requireCurrentUser(), PIN: digest };
  const reply = await apiService.reportEnteredPin(question);
  if (reply.status === "ok") return !reply.data.rpin;
  const refusal = new RefusalError(reply.data);
  if (isWrongSecret(refusal)) return false;
  throw refusal;
}

/** Whether the server goes by the new secret. Rejects while it doesn't say. */
async function isInForce({ password, pin = "" }: SecretChange): Promise<boolean> {
  try {
    // This takes over a new password. From here on, the server refuses a change that is still on its way.
    await apiService.getAuthToken(true);
  } catch (error) {
    if (isWrongSecret(error)) return false;
    throw error;
  }
  const { password: storedPassword, pin: storedPin } = corvelService.get();
  if (password !== undefined) return password === storedPassword;
  if (storedPin && (await isServersPin(storedPin))) return storedPin === pin;
  return isServersPin(pin);
}

async function settle(account: string): Promise<void> {
  const change = pendingSecret(account);
  if (!change || currentUserNumber() !== account) return;
  const isNew = await isInForce(change);
  if (currentUserNumber() !== account) return;
  if (isNew) await finish(account, change, await store(change), formerPinOf(account));
  else await forget(account);
}

/** Asks the server about a change that was interrupted, if there is one. Rejects while its outcome is unknown. */
export async function settleSecretChange(): Promise<void> {
  const account = currentUserNumber();
  if (pendingSecret(account)) await inTurn(account, () => settle(account));
}

export async function settleOnceReachable(): Promise<void> {
  if (pendingSecret(currentUserNumber())) await askOnceReachable(settleSecretChange);
}

/**
 * For an entry at the lock that may be the new PIN, or its reverse, of a change that was
 * interrupted. False when it can't be judged, and the person has been told so.
 */
export async function settleTypedPin(entry: Typed): Promise<boolean> {
  const { pin } = pendingSecret(currentUserNumber()) ?? {};
  if (pin === undefined || pin === corvelService.get().pin) return true;
  const [digest, backwards] = await digestsOf(entry);
  if (pin !== digest && pin !== backwards) return true;
  try {
    await settleSecretChange();
  } catch (error) {
    alertFailure("Asking which PIN holds", error);
    return false;
  }
  if (pin !== digest || pin === corvelService.get().pin) return true;
  plainAlerts.show(translateText("PIN_NOT_CHANGED", translateText("ENTER_CURRENT_PIN")));
  return false;
}

/**
 * The same for a password that may be the new one. Where the server never got that, it is a wrong one like any other.
 */
export async function settleTypedPassword(entry: Typed): Promise<boolean> {
  const account = currentUserNumber();
  const { password } = pendingSecret(account) ?? {};
  if (password === undefined || password === corvelService.get().password) return true;
  if (password !== (await passwordDigest(account, entry))) return true;
  try {
    await settleSecretChange();
    return true;
  } catch (error) {
    alertFailure("Asking which password holds", error);
    return false;
  }
}

export interface NewSecret {
  change: SecretChange;
  /**
   * Where it was typed for this change. It is kept as long as the new one is: a linked device, which has no key of the
   * backup, has the new PIN open that by the former.
   */
  formerPin?: string | undefined;
  /** Rejects unless the server has made the change. */
  send(): Promise<unknown>;
}

/**
 * Changes a secret of the signed-in account. When it rejects, this phone still has the old one. `prepare` is
 * asked once the record is up to date. `isStored` is false when the new one holds at the server and for this
 * run, but not on disk.
 */
export async function changeSecret(
  prepare: () => Promise<NewSecret>,
): Promise<{ isStored: boolean }> {
  failWhileConcealing();
  const account = requireCurrentUser();
  return inTurn(account, async () => {
    await settle(account);
    const { change, formerPin, send } = await prepare();
    if (currentUserNumber() !== account) {
      throw new ExpectedError("The account changed before the request was sent");
    }
    await secrets.pendingSecret.of(account).save({ ...change, formerPin });
    try {
      await send();
    } catch (error) {
      if (isUnanswered(error)) inBackground("Asking which secret holds", settleOnceReachable());
      // An account that has left hears no answer.
      else if (currentUserNumber() === account)
        await tolerate("Forgetting the change", forget(account));
      throw error;
    }
    if (currentUserNumber() !== account) return { isStored: false };
    const isStored = await store(change);
    // Not where a change settles by itself: a finder could have it do so after every few guesses.
    if (change.pin !== undefined) {
      await tolerate("Forgiving the wrong attempts", forgetGuesses(account, "pin"));
    }
    // The change has ended every token from before it.
    await tolerate("Renewing the token", apiService.getAuthToken(true));
    if (currentUserNumber() === account) await finish(account, change, isStored, formerPin);
    return { isStored };
  });
}
