/** What a caller sends to prove that the account is his. */
import { z } from "zod";
import { parseJson } from "@/wire/json";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import type { DeviceCaller, UserCaller } from "../../http/router";
import { refuse, unauthorised } from "../../refusal";
import type { Guesser } from "../../security/attempts";
import { requireSameStanding } from "../../security/sessions";
import { placeOfQuestion } from "../../seed/texts";
import type { Workplace } from "../family";

/**
 * The present password, sent with every request that opens a way into the account or closes one:
 * whoever has stolen a token must not be able to keep the account. The app sends it by itself, so
 * the owner isn't asked.
 */
export const present = z.object({
  CurrentPassword: field.digest,
  /**
   * The PIN for which the phone has let somebody at this. It may have been changed on another device, and the phone
   * not have heard of it yet.
   */
  CurrentPin: optional(field.digest),
});

/**
 * Checks the present secrets before `next`, a password, replaces one. A phone that lost the answer sends the
 * change again with the same token: by then the new ones are the present ones.
 */
export async function provePresent(
  { guard, store }: Workplace,
  caller: UserCaller,
  { CurrentPassword, CurrentPin }: z.infer<typeof present>,
  next?: string,
): Promise<void> {
  const isSentAgain = store.tokens.find(caller.token)?.state === "untilRenewal";
  await guard.stored.password(caller, CurrentPassword, isSentAgain ? next : undefined);
  if (CurrentPin !== undefined && !isSentAgain) await guard.stored.pin(caller, CurrentPin);
  requireSameStanding(store, caller);
}

/**
 * For what apps that are still open from an earlier release do without the password. Nobody has stolen a token that is
 * minutes old. With an older one they are told to renew it, for which they show the password, and then ask again.
 */
export const presentUnlessNew = present.partial();

export async function provePresentUnlessNew(
  workplace: Workplace,
  caller: UserCaller,
  { CurrentPassword, CurrentPin }: z.infer<typeof presentUnlessNew>,
): Promise<void> {
  if (CurrentPassword !== undefined) {
    await provePresent(workplace, caller, { CurrentPassword, CurrentPin });
  } else if (!workplace.store.tokens.isNew(caller.token)) throw unauthorised();
}

/** The account that somebody names who isn't signed in, and wants to prove that it is his. */
export const claimOf = (
  { lookups }: Workplace,
  userNumber: string,
  { address, udid, waits }: DeviceCaller,
): Guesser => ({
  account: lookups.byNumber({ address, udid }, userNumber).number,
  udid,
  address,
  waits,
});

/** For an owner who has forgotten the secret that he replaces. */
export const proof = z.object({
  RecoveryType: z.enum(["password", "phrase", "questions"]),
  RecoveryMeta: field.text(5000),
});

export const answer = field.text(500).trim().min(1);

export const givenAnswers = z
  .array(
    z
      .object({ question: z.string(), answer })
      .transform(({ question, answer }) => ({ QId: placeOfQuestion(question), answer })),
  )
  .length(3);

/** One secret from all three, so that they can't be guessed one by one. */
export function joinAnswers(answers: { QId: number; answer: string }[]): string {
  const sorted = answers.toSorted((one, other) => one.QId - other.QId);
  return JSON.stringify(sorted.map(({ QId, answer }) => [QId, answer]));
}

export async function prove(
  { guard }: Workplace,
  claim: Guesser,
  { RecoveryType, RecoveryMeta }: z.infer<typeof proof>,
): Promise<void> {
  switch (RecoveryType) {
    case "password":
      await guard.typed.ownPassword(claim, RecoveryMeta);
      return;
    case "phrase":
      await guard.typed.phrase(claim, RecoveryMeta);
      return;
    case "questions": {
      const answers = givenAnswers.safeParse(parseJson(RecoveryMeta)).data;
      await guard.typed.answers(claim, joinAnswers(answers ?? refuse("invalid_request")));
    }
  }
}
