/** The proofs that an account is one's own, as the server judges them. */

import { apiService } from "@/api";
import { failureText, limitText, refusalText } from "@/api/refusalText";
import { logFailure } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import type { Refusal } from "@/wire/records/account";
import type { Recovery } from "../../changePin/savePin";

export interface Proof {
  /** Serves for one new password, within ten minutes. */
  token: string;
  /** What a new PIN is sent with, for the server to check again. */
  recoveryMeta: Recovery["recoveryMeta"];
}

export type Verdict<Won = Proof> =
  | { kind: "proven"; won: Won }
  /** Wrong. */
  | { kind: "refused"; text: string }
  /** Nobody has judged it, or it can't be said whether it is wrong. */
  | { kind: "failed"; text: string };

type Failure = Exclude<Verdict, { kind: "proven" }>;

function failed(error: unknown): Failure {
  logFailure("Proving the account", error);
  return { kind: "failed", text: failureText(error) };
}

function refused(refusal: Refusal, wrong: TextKey): Failure {
  const text = limitText(refusal);
  return text ? { kind: "failed", text } : { kind: "refused", text: translateText(wrong) };
}

export interface Answer {
  question: string;
  answer: string;
}

/** Never rejects. */
export async function proveByAnswers(UserNumber: string, answers: Answer[]): Promise<Verdict> {
  const meta = JSON.stringify(answers);
  try {
    const reply = await apiService.verifySecurityAnswers({ Questions: meta, UserNumber });
    if (reply.status === "error") return refused(reply.data, "ALERT5");
    const recoveryMeta = { type: "questions", meta, code: "" } as const;
    return { kind: "proven", won: { token: reply.data, recoveryMeta } };
  } catch (error) {
    return failed(error);
  }
}

/** Takes the phrase exactly as typed. Never rejects. */
export async function proveByPhrase(userNumber: string, phrase: string): Promise<Verdict> {
  try {
    const reply = await apiService.phraseVerification({ userNumber, phrase });
    if (reply.status === "error") return refused(reply.data, "NOT_MATCHED");
    const recoveryMeta = { type: "phrase", meta: phrase, code: "" } as const;
    return { kind: "proven", won: { token: reply.data, recoveryMeta } };
  } catch (error) {
    return failed(error);
  }
}

/** Resolves with the token. Never rejects. */
export async function proveByCode(userNumber: string, Code: string): Promise<Verdict<string>> {
  try {
    const reply = await apiService.validateRecoveryCode({ userNumber, Code });
    if (reply.status === "error") return { kind: "failed", text: refusalText(reply.data) };
    return { kind: "proven", won: reply.data };
  } catch (error) {
    return failed(error);
  }
}

/** Resolves with the account's three questions, or with what to tell a person who can't have them. */
export async function fetchQuestions(userNumber: string): Promise<string[] | { text: string }> {
  try {
    const reply = await apiService.getResetSecurityQuestions({ userNumber });
    if (reply.status === "error") return { text: refusalText(reply.data) };
    const questions = reply.data.map(({ question }) => question);
    return questions.length > 0 ? questions : { text: translateText("SOMETHING_WENT_WRONG") };
  } catch (error) {
    logFailure("Fetching the questions", error);
    return { text: failureText(error) };
  }
}
