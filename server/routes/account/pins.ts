import { z } from "zod";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { refuse } from "../../refusal";
import {
  type Changer,
  changeSecret,
  hashPin,
  type PinPair,
  requireNewest,
} from "../../security/credentials";
import { deferPin } from "../../security/secondStep";
import { mayUseAccount } from "../../store/devices";
import type { Profile } from "../../store/profile";
import { dateText } from "../../time";
import type { Workplace } from "../family";
import { WHILE_SIGNING_IN } from "./account";
import { changeRecord } from "./changeRecord";
import { present, proof, prove, provePresent } from "./proofs";

export const newPin = z.object({
  PIN: field.pinPair,
  pinStatus: field.pinLength,
  password: optional(field.digest),
});

/** A decoy that equals the new PIN, or its reverse, would win over it at the lock, and keep its owner out. */
function refuseDecoy({ isEnticeKey, enticeKey }: Profile, { PIN, RPIN }: PinPair): void {
  if (isEnticeKey && (enticeKey === PIN || enticeKey === RPIN)) refuse("is_decoy_pin");
}

/** The reversed digits couldn't be told from the PIN. Only here, since nobody else learns whether they are on. */
function refusePalindrome({ isReversePinEnabled }: Profile, { PIN, RPIN }: PinPair): void {
  if (isReversePinEnabled && PIN === RPIN) refuse("alert30");
}

/**
 * A device that has yet to hear of the new PIN would take this for the reverse PIN, and erase its chats, which one that has
 * lost the account may still have. So it is refused whether the reverse PIN is on or not: the device may not know either
 * that it was switched off, and nobody learns it here.
 */
async function refuseBackwards(
  { store, hasher }: Workplace,
  changer: Changer,
  digest: string,
): Promise<void> {
  const { account } = changer;
  const former = store.devices.all(account).map(({ formerReversedPin }) => formerReversedPin);
  const hashes = new Set([store.secrets.hashOf(account, "reversedPin"), ...former]);
  for (const hash of hashes) {
    if (hash && (await hasher.matches(changer, digest, hash))) {
      refuse("decoy_pin_cannot_be_yarvo_pin_reverse");
    }
  }
}

/** A PIN that waits for the mailed code may take effect beside the decoy, as the present one does. */
async function refuseWaitingPin(
  { store, hasher }: Workplace,
  caller: Changer,
  decoy: string,
): Promise<void> {
  for (const { deferred } of store.devices.all(caller.account)) {
    if (!deferred.newPin) continue;
    const { pin, reversedPin } = deferred.newPin.hashes;
    if (await hasher.matches(caller, decoy, pin)) refuse("decoy_pin_cannot_be_yarvo_pin");
    if (await hasher.matches(caller, decoy, reversedPin)) {
      refuse("decoy_pin_cannot_be_yarvo_pin_reverse");
    }
  }
}

/**
 * Whoever has replaced the PIN by a proof may know the present one, and not an earlier one by which another device goes. An
 * owner who has typed each of them needn't guess.
 */
function spendChoice(
  { store, guard }: Workplace,
  changer: Changer,
  chosen: string,
  isProven = false,
): void {
  const devices = store.devices.all(changer.account);
  if (isProven || devices.some(({ replacedByProof }) => replacedByProof)) {
    const { twoStepEmail } = store.accounts.get(changer.account).profile;
    guard.spendChoice(changer, chosen, { waitsForCode: isProven && twoStepEmail !== "" });
  }
}

/**
 * An account without a password of its own gets the one made from the new PIN along with it. `provenBy` says what has
 * taken the place of a forgotten PIN.
 */
export async function replacePin(
  workplace: Workplace,
  changer: Changer,
  change: z.infer<typeof newPin>,
  provenBy?: z.infer<typeof proof>["RecoveryType"],
): Promise<void> {
  const { PIN, pinStatus, password } = change;
  const before = workplace.store.accounts.get(changer.account).profile;
  const { isPsdChange } = before;
  if (!isPsdChange && !password) {
    refuse("invalid_request", { message: "password: needed while it is made from the PIN" });
  }
  spendChoice(workplace, changer, `${PIN.PIN} ${PIN.RPIN}`, provenBy !== undefined);
  refusePalindrome(before, PIN);
  refuseDecoy(before, PIN);
  // Digits that read the same both ways are the real PIN to whichever device knows them.
  if (PIN.PIN !== PIN.RPIN) await refuseBackwards(workplace, changer, PIN.PIN);
  const hashes = await hashPin(workplace, changer, PIN, isPsdChange ? undefined : password);
  const changedPinDT = dateText(Date.now());
  const profile = { pinStatus, changedPinDT, changedPinBy: "yarvo" };
  if (provenBy && workplace.store.accounts.get(changer.account).profile.twoStepEmail) {
    requireNewest(workplace.store, changer);
    deferPin(workplace, changer, { provenBy, hashes, profile });
  } else {
    const isForgotten = provenBy !== undefined;
    changeSecret(workplace, changer, { kind: "pin", hashes, profile, isForgotten });
  }
}

export function pinRoutes(workplace: Workplace): void {
  const { main, store, guard, hasher } = workplace;

  // Two requests share this path: `pin` asks, `PIN` with `usernumber` reports what was entered.
  main.user(
    "POST users/verifypin",
    z.union([
      z.object({ pin: field.digest }),
      z.object({ PIN: field.digest, usernumber: field.userNumber }),
    ]),
    async (input, caller) => {
      if ("usernumber" in input && input.usernumber !== caller.account) refuse("not_allowed");
      const digest = "pin" in input ? input.pin : input.PIN;
      const check = "pin" in input ? guard.typed : guard.stored;
      const { isReversed } = await check.pinOrReversed(caller, digest);
      // The PIN may just have ended the wait for a mailed code.
      const device = store.devices.find(caller);
      if (mayUseAccount(device))
        store.accounts.update(caller.account, { isReversePinApplied: isReversed });
      const { changedPinDT } = store.accounts.get(caller.account).profile;
      return { rpin: isReversed, changedPinDT, hasPassedSecondStep: !device?.secondStepPending };
    },
    WHILE_SIGNING_IN,
  );

  main.user(
    "POST users/changepin",
    z.union([newPin.extend(present.shape), newPin.extend(proof.shape)]),
    async (input, caller) => {
      const isForgotten = "RecoveryType" in input;
      if (!isForgotten && caller.standing !== "full") refuse("second_step_required");
      if (isForgotten) await prove(workplace, caller, input);
      else await provePresent(workplace, caller, input, input.password);
      await replacePin(workplace, caller, input, isForgotten ? input.RecoveryType : undefined);
    },
    // A phone that lost the answer sends the same again, and owes the mailed code by then.
    WHILE_SIGNING_IN,
  );

  main.user(
    "POST users/enticekey",
    z.object({ PIN: field.digest, EnticeKey: field.digest }),
    async ({ PIN, EnticeKey }, caller) => {
      await guard.stored.pin(caller, PIN);
      // The decoy digest is stored readable, so it must never be that of the real PIN.
      if (EnticeKey === PIN) refuse("decoy_pin_cannot_be_yarvo_pin");
      spendChoice(workplace, caller, EnticeKey);
      await refuseBackwards(workplace, caller, EnticeKey);
      await refuseWaitingPin(workplace, caller, EnticeKey);
      changeRecord(workplace, caller, () =>
        store.accounts.update(caller.account, { enticeKey: EnticeKey }),
      );
    },
  );

  main.user(
    "POST users/changepassword",
    present.partial().extend({ Password: field.digest }),
    async ({ Password, CurrentPassword, CurrentPin }, caller) => {
      // A recovery's token was given for a proof, and can do nothing but this.
      if (caller.standing !== "recovery") {
        const secrets = { CurrentPassword: CurrentPassword ?? refuse("invalid-creds"), CurrentPin };
        await provePresent(workplace, caller, secrets, Password);
      }
      const hashes = { password: await hasher.hash(caller, Password) };
      changeSecret(workplace, caller, { kind: "password", hashes, profile: { isPsdChange: true } });
      return { statusCode: "password_changed" };
    },
    { also: ["recovery"] },
  );
}
