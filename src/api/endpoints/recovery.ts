import * as z from "zod/mini";
import { globalState } from "@/core/globalState";
import { prefService } from "@/core/prefs";
import { PINLENGTH } from "@/wire/enums";
import { textOrEmpty } from "@/wire/records/account";
import { proofClient } from "../requests/clients";
import { strangerGet, strangerPost, tokenFirstGet, tokenFirstPost } from "../requests/deviceForms";
import { send } from "../requests/http";
import { path } from "../requests/path";
import { accepted, filledText, reply } from "../requests/reply";
import { failWhileConcealing, ownerPost, provenPost } from "../requests/userForms";

export interface PinProof {
  RecoveryType: "password" | "phrase" | "questions";
  /** The proof as it was accepted: the password digest, the phrase, or the `Questions` text. */
  RecoveryMeta: string;
}

export interface PinReset extends PinProof {
  /** The PIN pair of the new PIN. */
  PIN: string;
  pinStatus: PINLENGTH;
  userNumber: string;
  Secret: "";
  DeviceUdid: string;
  /** The password digest of the new PIN, or null for an account with a password of its own. */
  password: string | null;
}

const recoveryOptions = z.object({
  pinStatus: z.enum(PINLENGTH),
  isRecoveryE: z.boolean(),
  isRecoveryQ: z.boolean(),
  isRecoveryP: z.boolean(),
  isPsdChange: z.boolean(),
  phraseHint: textOrEmpty,
});
export type RecoveryOptions = z.infer<typeof recoveryOptions>;

const questions = z.array(z.object({ question: z.string() }));
const outcome = z.object({ statusCode: filledText });

// Finding the account.

export const validateYarvoNumberV2 = (
  body: { userNumber: string; Udid: string } | { loginId: string },
  byLoginId = false,
) =>
  reply(
    tokenFirstPost(byLoginId ? "users/recoveryid" : "users/recoveryopt", body),
    recoveryOptions,
  );

/** `quon` is the account's user number. */
export const validateLoginID = (body: { loginId: string }) =>
  reply(tokenFirstPost("users/recoveryid", body), z.extend(recoveryOptions, { quon: filledText }));

// Setting up the means of recovery.

/** Replaces `globalState.securityQuestions`, and resolves with the new list. */
export async function loadSecurityQuestions(): Promise<string[]> {
  const language = prefService.getDefaultLanguage();
  const { data } = await accepted(tokenFirstGet(path`questions?lng=${language}`), questions);
  globalState.securityQuestions = data.map(({ question }) => question);
  return globalState.securityQuestions;
}

/** `Questions` is JSON text of three `{QId, answer}`; `QId` counts the catalogue from 1. */
export const setSecurityQuestions = (body: { Questions: string }) =>
  reply(provenPost("questions/set", body));

export const setRecoveryPhrase = (body: { phrase: string; PhraseHint: string }) =>
  reply(provenPost("questions/phrase", body));

export const sendRecoveryEmailCode = (body: { Email: string }) =>
  reply(ownerPost("UsersRecovery/recoemailcd", body));

/** `Code` is the digest of the mailed code. The reply says whether two-step verification still uses the former address. */
export const verifyRecoveryEmail = (body: { Email: string; Code: string }) =>
  reply(
    provenPost("UsersRecovery/recoemailvf", body),
    z.object({ isFormerInUse: z.optional(z.boolean()) }),
  );

// Proofs. Questions, phrase and mailed code each win a token that serves for one
// `changeForgottenPassword`.

export const getResetSecurityQuestions = ({ userNumber }: { userNumber: string }) =>
  reply(
    strangerGet(
      path`account/ssquestion?userNumber=${userNumber}&lng=${prefService.getDefaultLanguage()}`,
    ),
    questions,
  );

/** `Questions` is JSON text of three `{question, answer}`. */
export const verifySecurityAnswers = (body: { Questions: string; UserNumber: string }) =>
  reply(strangerPost("Account/ssquestionvf", body), filledText);

export const phraseVerification = (body: { userNumber: string; phrase: string }) =>
  reply(strangerPost("Account/ssphrase", body), filledText);

export const requestRecoveryCode = ({ userNumber, email }: { userNumber: string; email: string }) =>
  reply(strangerPost(path`UsersRecovery/requestcode?userNumber=${userNumber}&email=${email}`));

/** `Code` is the mailed code as typed. */
export const validateRecoveryCode = (body: { userNumber: string; Code: string }) =>
  reply(strangerPost("UsersRecovery/validatecode", body), filledText);

/** `Password` is the password digest. */
export const verifyPasswordForForgotPin = (body: {
  userNumber: string;
  Password: string;
  udid: string;
}) => reply(strangerPost("usersRecovery/verifypsw", body), outcome);

// New secrets.

export const resetPinFromLogin = (body: PinReset) =>
  reply(strangerPost("users/resetpin", body), z.object({ statusCode: z.literal("success") }));

/** Digests both: of the new password, and of the present one where it was typed. */
export const changePassword = (body: { Password: string }, current?: string) =>
  reply(provenPost("users/changepassword", body, current), outcome);

/** Like `changePassword`, for an account that isn't signed in, with the token that its proof has won. */
export async function changeForgottenPassword(token: string, body: { Password: string }) {
  failWhileConcealing();
  const request = { method: "POST", path: "users/changepassword", body } as const;
  return reply(send(proofClient(token), request), outcome);
}
