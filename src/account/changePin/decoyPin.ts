/*
 * Sets the account's decoy PIN, or switches it off, on this phone, at the server and on the
 * account's other devices. Setting writes to the phone first and puts the former fields back if
 * the server fails; switching off asks the server first. In both cases the other devices are told
 * afterwards without being waited for, so a message that fails doesn't undo a change that holds.
 */
import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import { requireKeyedFriend } from "@/messaging/friends/lookup";
import { emitChangeDecoyPinSync, emitDecoyModeSync } from "@/messaging/telling/ownDevices";
import { pinStatusOf } from "@/services/security/ownPin";
import { changeOwnSettings, orFollow } from "@/services/session/serverCopy";
import { cryptoService } from "@/transport";
import { createHash } from "@/wire/digest";

/** Sealed as a note to self is, which only the account's own devices can open. */
async function tellOtherDevices(account: string, decoy: string, digest: string): Promise<void> {
  if (await dbService.isOnlyDevice(account)) return;
  const { secretKey } = await requireKeyedFriend(account, account);
  await emitChangeDecoyPinSync({
    pinStatus: pinStatusOf(decoy),
    changedPinHash: await cryptoService.encryptMessage({ message: digest, secretKey }),
  });
}

/**
 * Resolves with the fields that it stored. That comes first: a full phone would lose the PIN, and the server go on with it.
 * If the server doesn't take it, what held before does so again.
 */
export async function saveDecoyPin(decoy: string): Promise<Corvel> {
  const account = requireCurrentUser();
  // Taken before the first wait. Somebody else may be signed in after any of them, and the fields
  // must not land in that account.
  const isSameAccount = watchAccount();
  const fields = { decoyPin: await createHash(decoy), isDecoyPinEnabled: true };
  async function save(): Promise<void> {
    // Read before the fields are overwritten, because the catch block restores exactly these.
    const { pin, isDecoyPinEnabled, decoyPin } = corvelService.get();
    try {
      await corvelService.set(fields);
      const reply = await apiService.updateDecoyPin(pin ?? "", fields.decoyPin);
      if (reply.status === "error") throw new RefusalError(reply.data);
      // Needed just when the decoy was off. Replacing one decoy by another leaves the flag as it
      // is.
      if (isSameAccount() && !isDecoyPinEnabled) await apiService.updateUser({ IsEnticeKey: true });
    } catch (error) {
      const before = { isDecoyPinEnabled, decoyPin };
      // Awaited before the rethrow, so that the caller isn't told of the failure while the
      // restoring is still under way.
      if (isSameAccount()) await tolerate("Keeping the last decoy PIN", corvelService.set(before));
      throw error;
    }
  }
  await orFollow(changeOwnSettings(save));
  if (isSameAccount()) {
    inBackground("Telling the other devices", tellOtherDevices(account, decoy, fields.decoyPin));
  }
  return fields;
}

export async function switchOffDecoyPin(): Promise<void> {
  const isSameAccount = watchAccount();
  async function switchOff(): Promise<void> {
    // If this rejects, the next line isn't reached and the phone keeps its decoy.
    await apiService.updateUser({ IsEnticeKey: false });
    if (isSameAccount()) await corvelService.set({ isDecoyPinEnabled: false, decoyPin: "" });
  }
  await orFollow(changeOwnSettings(switchOff));
  if (isSameAccount()) inBackground("Telling the other devices", emitDecoyModeSync(false));
}
