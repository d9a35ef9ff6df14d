/*
 * Helps an owner who has lost a secret. It tells which means of recovery an account has, lets a
 * signed-in owner set his questions and phrase, and takes proofs from devices that aren't signed
 * in. Such a device names an account by its number, `claimOf` makes a claim of it, and the guard
 * tests the proof against that claim. Right answers or the right phrase earn a recovery token,
 * while `users/resetpin` takes the proof and the new PIN in one request.
 */
import { z } from "zod";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import type { DeviceCaller } from "../../http/router";
import { refuse } from "../../refusal";
import { endProofsBy } from "../../security/credentials";
import { QUESTION_COUNT, textsIn } from "../../seed/texts";
import type { Account } from "../../store/accounts";
import type { DeviceRef } from "../../store/devices";
import { pinLengthFor, recoveryMeans } from "../../views/account";
import type { Workplace } from "../family";
import { changeRecord } from "./changeRecord";
import { newPin, replacePin } from "./pins";
import {
  answer,
  claimOf,
  givenAnswers,
  joinAnswers,
  present,
  proof,
  prove,
  provePresent,
} from "./proofs";

const byNumber = z.object({ userNumber: field.userNumber });
/**
 * A bare shape and not a schema, so that it can stand alone or extend `byNumber`.
 */
const reader = { lng: optional(field.text(10)) };
const phrase = field.text(1000).min(1);
/**
 * Trimmed before its length is tested, so spaces alone are refused.
 */
const chosenPhrase = field.text(1000).trim().min(1);

/**
 * IDs count from 1, and a string such as "2" is read as a number. The IDs 1, 3 and 3 make a set of
 * two and are refused.
 */
const chosenAnswers = z
  .array(z.object({ QId: z.coerce.number().int().min(1).max(QUESTION_COUNT), answer }))
  .length(3)
  .refine((list) => new Set(list.map(({ QId }) => QId)).size === 3, "choose different questions");

export function recoveryRoutes(workplace: Workplace): void {
  const { main, store, guard, lookups, hasher } = workplace;

  const recoveryToken = (claim: DeviceRef) => store.tokens.issue({ kind: "recovery", ...claim });

  function optionsOf(account: Account, { udid }: DeviceCaller) {
    const { isPsdChange, phraseHint } = account.profile;
    const pinStatus = pinLengthFor(store, { account: account.number, udid });
    const means = recoveryMeans(store, account);
    return {
      quon: account.number,
      pinStatus,
      isPsdChange,
      phraseHint,
      // Nobody learns it here, but an open app of an earlier release signs nobody in without the field.
      isReverseS: false,
      isRecoveryE: means.isRecoveryEmail,
      isRecoveryQ: means.isRecoveryQuestion,
      isRecoveryP: means.isRecoveryPhrase,
    };
  }

  main.device("POST users/recoveryopt", byNumber, ({ userNumber }, caller) =>
    optionsOf(lookups.byNumber(caller, userNumber), caller),
  );

  // The first schema that fits wins: a body with a valid `loginId` is looked up by that, even if
  // it has a `userNumber` too.
  main.device(
    "POST users/recoveryid",
    z.union([z.object({ loginId: field.text() }), byNumber]),
    (input, caller) =>
      optionsOf(
        "loginId" in input
          ? (lookups.byLoginId(caller, input.loginId) ?? refuse("user_not_found"))
          : lookups.byNumber(caller, input.userNumber),
        caller,
      ),
  );

  for (const path of ["account/checknum", "account/validate"]) {
    main.device(`GET ${path}`, byNumber, ({ userNumber }, caller) => {
      const account = lookups.byNumber(caller, userNumber);
      return { ...recoveryMeans(store, account), phraseHint: account.profile.phraseHint };
    });
  }

  main.device("GET questions", z.object(reader), ({ lng }) =>
    textsIn(lng).questions.map((question) => ({ question })),
  );

  main.user(
    "POST questions/set",
    present.extend({ Questions: field.jsonText(chosenAnswers) }),
    async ({ Questions, ...secrets }, caller) => {
      const { account } = caller;
      // Comes before the hashing and the write, so nothing is changed for a caller who can't show
      // the present password.
      await provePresent(workplace, caller, secrets);
      // One hash covers all three. Rome for question 3, Rex for 1 and Ann for 2 become
      // `[[1,"rex"],[2,"ann"],[3,"rome"]]`, in whatever order they were sent. It is made out here
      // because the callback of the transaction doesn't wait for promises.
      const answers = await hasher.hash(caller, joinAnswers(Questions).toLowerCase());
      changeRecord(workplace, caller, () =>
        store.transaction(() => {
          store.secrets.save(account, { answers });
          // Proofs by the old answers end in the same transaction that replaces them, so none
          // outlives its answers.
          endProofsBy(workplace, "questions", account);
          // Kept in the order in which they were sent, unlike in the hash. `account/ssquestion`
          // shows them in this order.
          store.accounts.update(account, { questionIds: Questions.map(({ QId }) => QId) });
        }),
      );
    },
  );

  main.device("GET account/ssquestion", byNumber.extend(reader), ({ userNumber, lng }, caller) => {
    const { questions } = textsIn(lng);
    const { questionIds } = lookups.byNumber(caller, userNumber).profile;
    // IDs start at 1 and the list at 0, so ID 3 is `questions[2]`. Only IDs are stored, which lets
    // the reader's language decide the wording.
    return questionIds.map((id) => ({ question: questions[id - 1] }));
  });

  main.device(
    "POST account/ssquestionvf",
    z.object({ UserNumber: field.userNumber, Questions: field.jsonText(givenAnswers) }),
    async ({ UserNumber, Questions }, caller) => {
      const claim = claimOf(workplace, UserNumber, caller);
      // `givenAnswers` has turned the text of each question into its ID by now, so the answers are
      // joined in the same form as when they were set.
      await guard.typed.answers(claim, joinAnswers(Questions));
      return recoveryToken(claim);
    },
  );

  main.user(
    "POST questions/phrase",
    present.extend({ phrase: chosenPhrase, PhraseHint: optional(field.text()) }),
    async (input, caller) => {
      const { account } = caller;
      await provePresent(workplace, caller, input);
      const hash = await hasher.hash(caller, input.phrase);
      changeRecord(workplace, caller, () =>
        store.transaction(() => {
          store.secrets.save(account, { phrase: hash });
          endProofsBy(workplace, "phrase", account);
          // Without a new hint the old one is cleared, since it would belong to the former phrase.
          store.accounts.update(account, { phraseHint: input.PhraseHint ?? "" });
        }),
      );
    },
  );

  main.device("POST account/ssphrase", byNumber.extend({ phrase }), async (input, caller) => {
    const claim = claimOf(workplace, input.userNumber, caller);
    await guard.typed.phrase(claim, input.phrase);
    return recoveryToken(claim);
  });

  main.device(
    "POST usersRecovery/verifypsw",
    byNumber.extend({ Password: field.digest }),
    async ({ userNumber, Password }, caller) => {
      await guard.typed.password(claimOf(workplace, userNumber, caller), Password);
      // Only tells that the password was right. No token is issued here.
      return { statusCode: "success" };
    },
  );

  main.device(
    "POST users/resetpin",
    newPin.extend({ ...proof.shape, userNumber: field.userNumber }),
    async (input, caller) => {
      const claim = claimOf(workplace, input.userNumber, caller);
      // Has to come first: `replacePin` doesn't test the proof, but takes `RecoveryType` as the
      // sign that it was given.
      await prove(workplace, claim, input);
      // If the account has a two-step address, the new PIN is only deferred here and doesn't
      // replace the present one yet.
      await replacePin(workplace, claim, input, input.RecoveryType);
      return { statusCode: "success" };
    },
  );
}
