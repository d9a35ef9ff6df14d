/** Apart from `ownPin.ts`, which loads with the lock: this needs the whole database. */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { settleChangedPin } from "@/core/changedPin";
import { corvelService } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import type { Typed } from "@/core/typed";
import { createHash, passwordDigest } from "@/wire/digest";
import { ExpectedError } from "@/wire/expected";
import { pinFields, reversed } from "./ownPin";
import { closeSkipWindow } from "./skipWindow";
import { forgetFormerReversePin } from "./untoldReversePin";

async function acceptedPinFields(pin: string, hasPassedSecondStep: boolean) {
  const record = corvelService.get();
  const { userNumber, isPsdChange, isPinUnconfirmed } = record;
  // The account's own PIN ends the wait for a code that only another one has made due.
  const isCodeVoid = Boolean(isPinUnconfirmed) && hasPassedSecondStep;
  return {
    ...(await pinFields([...pin])),
    ...(isCodeVoid && { is2FAVerified: true }),
    // While a code is owed, it may be the one that waits for that.
    ...((isCodeVoid || !isSecondStepOwed(record)) && { isPinUnconfirmed: false }),
    // Until the account has a password of its own, its tokens are renewed with the PIN.
    ...(!isPsdChange && { password: await passwordDigest(userNumber ?? "", pin) }),
  };
}

/** Has the server judge a PIN that was typed here, and this phone go by it if it is accepted. */
export async function judgeAtServer(entry: Typed) {
  const isSameAccount = watchAccount();
  const heardBefore = globalState.updatedPinValues;
  const reply = await apiService.verifyPin({ pin: await createHash(entry) });
  if (!isSameAccount()) throw new ExpectedError("The account changed during the check");
  if (reply.status === "error") return reply;

  const { rpin, changedPinDT, hasPassedSecondStep } = reply.data;
  const fields = await acceptedPinFields(rpin ? reversed(entry) : entry, hasPassedSecondStep);
  const forgetting = forgetFormerReversePin(currentUserNumber(), fields.pin);
  await tolerate("Forgetting a former reverse PIN", forgetting);
  if (!isSameAccount()) throw new ExpectedError("The account changed after the check");
  // Whoever typed the PIN that was here until now may have asked that none be asked for.
  if (fields.pin !== corvelService.get().pin) {
    inBackground("Closing the skip window", closeSkipWindow());
  }
  const change = { changedPinDT: settleChangedPin(changedPinDT, heardBefore) };
  await tolerate("Saving the changed PIN", corvelService.set({ ...fields, ...change }));
  return reply;
}
