/** Apart from `ownPin.ts`, which loads with the lock: this needs the whole database. */
import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { settleChangedPin } from "@/core/changedPin";
import { corvelService } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { tolerate } from "@/core/debugLog";
import { passwordDigest } from "@/wire/digest";
import { ExpectedError } from "@/wire/expected";
import { pinFields } from "./ownPin";
import { forgetFormerReversePin } from "./untoldReversePin";

async function acceptedPinFields(pin: string) {
  const record = corvelService.get();
  const { userNumber, isPsdChange } = record;
  return {
    ...(await pinFields([...pin])),
    // While a code is owed, it may be the one that waits for that.
    ...(!isSecondStepOwed(record) && { isPinUnconfirmed: false }),
    // Until the account has a password of its own, its tokens are renewed with the PIN.
    ...(!isPsdChange && { password: await passwordDigest(userNumber ?? "", pin) }),
  };
}

/** Has this phone go by a PIN that was typed here, and that the server has accepted as the one of `changedPinDT`. */
export async function goByAcceptedPin(pin: string, changedPinDT?: string): Promise<void> {
  const isSameAccount = watchAccount();
  const fields = await acceptedPinFields(pin);
  const forgetting = forgetFormerReversePin(currentUserNumber(), fields.pin);
  await tolerate("Forgetting a former reverse PIN", forgetting);
  if (!isSameAccount()) throw new ExpectedError("The account changed after the check");
  const change = { changedPinDT: settleChangedPin(changedPinDT) };
  await tolerate("Saving the changed PIN", corvelService.set({ ...fields, ...change }));
}
