/*
 * Mails six-digit codes and checks them for four purposes: confirming a recovery address,
 * confirming a two-step address, starting a recovery, and passing the second step of a sign-in.
 * Codes go out through `mailCode`, which spends the mail allowance, saves a hash and sends the
 * letter. They come back to `guard.code` under the purpose they were saved for, so a code for one
 * purpose isn't offered for another. Confirming an address and switching the second step off need
 * the present password as well.
 */
import { randomInt } from "node:crypto";
import { z } from "zod";
import { createHash } from "@/wire/digest";
import * as field from "../../http/fields";
import type { UserCaller } from "../../http/router";
import { sendMail } from "../../outside/mail";
import { refuse } from "../../refusal";
import { networkOf } from "../../security/address";
import type { Guesser } from "../../security/attempts";
import { passSecondStep, switchSecondStepOff } from "../../security/secondStep";
import { requireSameStanding } from "../../security/sessions";
import { textsIn } from "../../seed/texts";
import { holdsAccount } from "../../store/devices";
import type { CodePurpose } from "../../store/secrets";
import { MINUTE } from "../../time";
import type { Workplace } from "../family";
import { WHILE_SIGNING_IN } from "./account";
import { changeRecord } from "./changeRecord";
import { lastBackup } from "./lastBackup";
import { claimOf, present, provePresent } from "./proofs";

/** Whoever can't get at his mail may go on for days with the phone that he wanted erased. */
const STAYS_STORED = 15 * MINUTE;

/** Recovery by email and two-step verification. */
export function mailedCodeRoutes(workplace: Workplace): void {
  const { main, store, guard, limiter, hasher, settings, underWay } = workplace;

  /**
   * As with wrong guesses, a device that holds the account has a share that no stranger can spend. Nor can his neighbours
   * keep him from a code that lets him in. Any other goes wherever the caller says.
   */
  function spendMail(asker: Guesser, purpose: CodePurpose): void {
    const { account, udid, address } = asker;
    // Devices that don't hold the account leave the last part empty, so they all draw on one share
    // for each account and purpose.
    const share = `${account} ${purpose} ${holdsAccount(store.devices.find(asker)) ? udid : ""}`;
    const letsIn = purpose === "recovery" || purpose === "secondStep";
    // Codes that confirm an address stop at the address's limit. Those for recovery and the second
    // step go on to the test below, and may still be paid for from `mailsAmongMany`.
    if (!letsIn) limiter.check("mailsByAddress", address);
    // Both are asked before either is counted, so the account's share isn't spent when the address
    // has nothing left.
    if (limiter.hasLeft("mailsByAddress", address) && limiter.hasLeft("mails", share)) {
      limiter.count("mails", share);
    } else limiter.spend("mailsAmongMany", `${share} ${networkOf(address)}`);
    // Counted whichever share has paid, so letters from `mailsAmongMany` also weigh on the
    // address.
    limiter.count("mailsByAddress", address);
  }

  async function mailCode(asker: Guesser, purpose: CodePurpose, email: string) {
    spendMail(asker, purpose);
    // The upper bound is exclusive: codes run from 100000 to 999999 and never start with a zero.
    const code = String(randomInt(100_000, 1_000_000));
    // The digest is hashed, not the code itself, because most routes receive the code as a digest
    // already. `validatecode`, which gets it as typed, has to make the same digest first.
    const hash = await hasher.hash(asker, await createHash(code));
    // Saved before the letter leaves, so the code can be checked as soon as it arrives.
    store.secrets.saveCode(asker, purpose, { email, hash });
    const { mail } = textsIn(store.accounts.get(asker.account).profile.language);
    const text = [mail.enterCode, code, mail.notAskedFor].join("\n\n");
    // Somebody else may have chosen it while he had the owner's phone.
    const isForPin = purpose === "secondStep" && store.devices.find(asker)?.deferred.newPin;
    const letter = { to: email, subject: `Yarvo: ${mail[isForPin ? "newPin" : purpose]}`, text };
    await sendMail(settings, letter, underWay.stopping);
    return { statusCode: "success" };
  }

  /** What a code confirms is the address it went to, whatever the request says. */
  async function confirm(
    caller: UserCaller,
    purpose: "recoveryEmail" | "twoStepEmail",
    code: string,
    secrets: z.infer<typeof present>,
  ) {
    // With a wrong password the request ends here, and the code isn't even tried.
    await provePresent(workplace, caller, secrets);
    const email = await guard.code(caller, purpose, code);
    changeRecord(workplace, caller, () =>
      store.transaction(() => {
        // The purpose is also the name of the profile field, which is why `confirm` accepts just
        // these two.
        store.accounts.update(caller.account, { [purpose]: email });
        // In the same transaction as the address, so neither change can be stored without the
        // other.
        store.tokens.endRecoveries(caller.account);
      }),
    );
    return { statusCode: "success" };
  }

  main.user(
    "POST usersRecovery/recoemailcd",
    z.object({ Email: field.email }),
    ({ Email }, caller) => mailCode(caller, "recoveryEmail", Email),
  );

  main.user(
    "POST usersRecovery/recoemailvf",
    present.extend({ Code: field.digest }),
    async ({ Code, ...secrets }, caller) => {
      const addresses = () => store.accounts.get(caller.account).profile;
      // Has to be read before `confirm` overwrites it.
      const { recoveryEmail: former } = addresses();
      const outcome = await confirm(caller, "recoveryEmail", Code, secrets);
      // If the former address was A, the new one is B and two-step codes still go to A, the answer
      // is true. It is false for a first address, or when the same one is confirmed again.
      const { recoveryEmail, twoStepEmail } = addresses();
      // Whoever can't open the former mailbox any more couldn't sign in on a new phone.
      const isFormerInUse = former !== "" && former !== recoveryEmail && former === twoStepEmail;
      return { ...outcome, isFormerInUse };
    },
  );

  main.device(
    "POST usersRecovery/requestcode",
    z.object({ userNumber: field.userNumber, email: field.email }),
    async ({ userNumber, email }, caller) => {
      const claim = claimOf(workplace, userNumber, caller);
      // The address comes from somebody who isn't signed in, so the guard judges it for this
      // account before anything is mailed there.
      await guard.recoveryEmail(claim, email);
      return mailCode(claim, "recovery", email);
    },
  );

  main.device(
    "POST usersRecovery/validatecode",
    z.object({ userNumber: field.userNumber, Code: field.text(20).trim() }),
    async ({ userNumber, Code }, caller) => {
      const claim = claimOf(workplace, userNumber, caller);
      await guard.code(claim, "recovery", await createHash(Code));
      // With this token `users/changepassword` sets a new password without asking for the present
      // one.
      return store.tokens.issue({ kind: "recovery", ...claim });
    },
  );

  main.user(
    "POST usersRecovery/sendmailcd",
    z.object({ email: field.email }),
    ({ email }, caller) => mailCode(caller, "twoStepEmail", email),
  );

  main.user(
    "POST usersRecovery/verifyem",
    present.extend({ code: field.digest }),
    ({ code, ...secrets }, caller) => confirm(caller, "twoStepEmail", code, secrets),
  );

  main.user(
    "POST usersRecovery/getcode",
    field.nothing,
    (_, caller) => {
      const { twoStepEmail } = store.accounts.get(caller.account).profile;
      // The address comes from the profile and not from the request. An account without one is
      // refused before any mail is spent.
      return mailCode(caller, "secondStep", twoStepEmail || refuse("not_possible"));
    },
    WHILE_SIGNING_IN,
  );

  main.user(
    "POST usersRecovery/verifycm",
    z.object({ code: field.digest }),
    async ({ code }, caller) => {
      await guard.code(caller, "secondStep", code);
      const { toErase, storedAt } = store.devices.find(caller)?.deferred ?? {};
      // Chats stored 20 minutes ago are in doubt, those stored 5 minutes ago are not. Without a
      // wish to erase or a time of storing there is nothing to doubt.
      const isInDoubt = Boolean(toErase && storedAt && storedAt < Date.now() - STAYS_STORED);
      const isAllStored = await lastBackup(workplace, caller, { toErase: isInDoubt });
      // The session may have changed during the wait for the backup, so it is checked again before
      // anything is written.
      requireSameStanding(store, caller);
      // Drops the wish to erase if the chats can't be shown to be stored any more. The sign-in
      // itself still goes on.
      if (isInDoubt && !isAllStored) store.devices.defer(caller, { toErase: "" });
      passSecondStep(workplace, caller);
      return { statusCode: "success" };
    },
    WHILE_SIGNING_IN,
  );

  main.user("POST usersRecovery/removenumber", present, async (input, caller) => {
    await provePresent(workplace, caller, input);
    changeRecord(workplace, caller, () => switchSecondStepOff(workplace, caller.account));
  });
}
