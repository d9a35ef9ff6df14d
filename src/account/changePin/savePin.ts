/** A new PIN counts on this phone only once the server has it. */

import { apiService } from "@/api";
import type { PinProof } from "@/api/endpoints/recovery";
import { RefusalError } from "@/api/errors";
import { createPinPair } from "@/api/pinPair";
import { sendUntilDecided } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { emitChangePinSync } from "@/messaging/control/ownDevices/emit";
import { forgetGuesses } from "@/services/security/guesses";
import { pinFields, pinStatusOf } from "@/services/security/ownPin";
import { orFollow, pinChangeOf } from "@/services/session/serverCopy";
import { passwordDigest } from "@/wire/digest";

/** Else the next start would take the server's date of the change for news from another device. */
async function noteChangeAsOwn(): Promise<void> {
  const isSameAccount = watchAccount();
  const { data: server } = await apiService.getUserDetail();
  const { changedPinBy } = server;
  if (isSameAccount()) await corvelService.set({ changedPinDT: pinChangeOf(server), changedPinBy });
}

/**
 * Changes the signed-in account's PIN, which was forgotten where a proof takes its place. When it
 * rejects, this phone still has the old one.
 * `isStored` is false when the new one holds at the server and for this run, but not on disk.
 */
export async function savePin(
  pin: string,
  recoveryMeta?: Recovery["recoveryMeta"],
): Promise<{ isStored: boolean }> {
  const userNumber = requireCurrentUser();
  const isSameAccount = watchAccount();
  const { isPsdChange, isDecoyPinEnabled } = corvelService.get();
  const endsDecoy = Boolean(isDecoyPinEnabled) && pin.length !== globalState.digitPin;
  const pinStatus = pinStatusOf(pin);
  const password = isPsdChange ? undefined : await passwordDigest(userNumber, pin);
  const fields = {
    ...(await pinFields([...pin])),
    ...(password && { password, isPsdChange: false }),
    ...(endsDecoy && { isDecoyPinEnabled: false, decoyPin: "" }),
  };

  const proof = recoveryMeta && proofIn(recoveryMeta);
  const change = { pin: await createPinPair(pin), password, pinStatus, proof };
  await sendUntilDecided(() => apiService.changepin(change));
  if (!isSameAccount()) return { isStored: false };

  // One that was changed elsewhere, and was still to be asked for, holds no more.
  globalState.isPinChanged = false;
  globalState.updatedPinValues = undefined;
  const storing = corvelService.set(fields).then(() => true);
  const isStored = await tolerate("Saving the new PIN", storing, false);
  // The token from before the change lasts until this.
  if (isStored) await tolerate("Renewing the token", apiService.getAuthToken(true));
  await tolerate("Forgiving the wrong attempts", forgetGuesses(userNumber, "pin"));
  inBackground("Telling the other devices", emitChangePinSync({ pinStatus }));
  backupEngine.tell("Renewing the backup's keys", (backup) => backup.onPinChanged());
  if (isStored) await tolerate("Noting the change", noteChangeAsOwn());
  if (endsDecoy) prefs.DECOY_PIN_DISABLED_POPUP.of(userNumber).set(true);
  return { isStored };
}

export async function switchOnReversePin(): Promise<void> {
  const isSameAccount = watchAccount();
  await orFollow(apiService.reversePinToggle({ Reversepin: true }));
  if (isSameAccount()) await corvelService.set({ isReversePinEnabled: true });
}

const proofIn = ({ type, meta }: Recovery["recoveryMeta"]): PinProof => ({
  RecoveryType: type,
  RecoveryMeta: meta,
});

export interface Recovery {
  userNumber: string;
  /** The proof that the server has accepted. */
  recoveryMeta: { type: PinProof["RecoveryType"]; meta: string; code: "" };
  /** False when the account has no password of its own. */
  isPassword?: boolean;
}

/** For an account that isn't signed in. Nothing is stored here. */
export async function resetPin(pin: string, recovery: Recovery): Promise<void> {
  const { userNumber, recoveryMeta, isPassword } = recovery;
  const reply = await apiService.resetPinFromLogin({
    PIN: await createPinPair(pin),
    userNumber,
    ...proofIn(recoveryMeta),
    Secret: recoveryMeta.code,
    DeviceUdid: device.info.uniqueId,
    password: isPassword === false ? await passwordDigest(userNumber, pin) : null,
    pinStatus: pinStatusOf(pin),
  });
  if (reply.status === "error") throw new RefusalError(reply.data);
}
