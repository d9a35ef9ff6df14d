/** A new PIN counts on this phone only once the server has it. */

import { apiService } from "@/api";
import type { PinProof } from "@/api/endpoints/recovery";
import { RefusalError } from "@/api/errors";
import { createPinPair } from "@/api/pinPair";
import { sendUntilDecided } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { ownPin, pinFields, pinStatusOf } from "@/services/security/ownPin";
import { changeSecret } from "@/services/security/secretChange";
import { followServer } from "@/services/session/serverCopy";
import { passwordDigest } from "@/wire/digest";

/**
 * Changes the signed-in account's PIN, which was forgotten where a proof takes its place. When it
 * rejects, this phone still has the old one.
 * `isStored` is false when the new one holds at the server and for this run, but not on disk.
 */
export function savePin(
  pin: string,
  recoveryMeta?: Recovery["recoveryMeta"],
): Promise<{ isStored: boolean }> {
  const proof = recoveryMeta && proofIn(recoveryMeta);
  return changeSecret(async () => {
    // On another device the owner may have switched on the mailed code, without which a proof opens nothing.
    if (proof) {
      await followServer();
      // It confirms no PIN that was chosen since. The next letter says that its code is for a new one.
      prefs.SIGN_IN_CODE_MAILED_AT.of(requireCurrentUser()).remove();
    }
    const { isPsdChange, isDecoyPinEnabled, isEnabledTwoFactor } = corvelService.get();
    // Until the code has come, the PIN before holds as well, and the decoy beside it.
    const waitsForCode = Boolean(proof && isEnabledTwoFactor);
    const endsDecoy =
      Boolean(isDecoyPinEnabled) && !waitsForCode && pin.length !== globalState.digitPin;
    const password = isPsdChange ? undefined : await passwordDigest(requireCurrentUser(), pin);
    const sent = { pin: await createPinPair(pin), password, pinStatus: pinStatusOf(pin), proof };
    return {
      change: {
        ...(await pinFields([...pin])),
        ...(password && { password, isPsdChange: false }),
        ...(endsDecoy && { isDecoyPinEnabled: false, decoyPin: "" }),
        // Stored with the PIN, or that would open the chats where nobody can ask the server.
        ...(waitsForCode && { is2FAVerified: false, isPinUnconfirmed: true }),
      },
      // Without a proof, the page has just asked for it.
      formerPin: proof ? undefined : ownPin(),
      send: () => sendUntilDecided(() => apiService.changepin(sent)),
    };
  });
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
