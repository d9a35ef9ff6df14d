/** This phone's one count of wrong guesses at each of an account's secrets, wherever they were entered. */
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import type { Typed } from "@/core/typed";
// Single files, not `dbService`: the lock's judge loads ahead of all else.
import {
  addWrongAttempt,
  countBesideDecoy,
  deleteLockedAccount,
  type GuessedSecret,
  getLockouts,
  hideWrongAttempts,
  type Lockout,
  passAttempt,
  restoreLockedAccount,
} from "@/db/accounts/lockouts";
import { resetWrongPinCount, updateWrongPinCount } from "@/db/accounts/users";
import { EWrongPinTimes } from "@/db/accounts/wrongPinTimes";
import { createHash } from "@/wire/digest";
import { lockoutNotice, type WrongAttemptInfo, wrongAttemptInfo } from "./lockouts";
import { isDecoy } from "./pinMeaning";

/** With a decoy in between, so many are judged in a day. An owner who mistypes, or tries his decoy out, has fewer. */
const GUESSES_BESIDE_DECOY = 8;

export interface CountedGuess {
  /** What was on record before it. */
  before: Lockout | null;
  /** The wrong attempts on record, this one included. */
  wrongCount: number;
  /** For a guess that turned out right, or could not be decided. */
  takeBack(): Promise<void>;
}

/** The server counts the guesses that it judges, so those are counted here only once they have turned out wrong. */
export async function countGuess(account: string, secret: GuessedSecret): Promise<CountedGuess> {
  const { before, after } = await addWrongAttempt(account, 1, secret);
  // The earlier ones no longer count.
  const isBegunAnew = before && after && after.wrongCount <= before.wrongCount;
  if (isBegunAnew && secret === "pin") await beginWarningsAnew(account);
  return {
    before,
    wrongCount: after?.wrongCount ?? 1,
    takeBack: () => restoreLockedAccount(account, before, secret),
  };
}

export interface JudgedGuess<Verdict> {
  verdict: Verdict;
  /** Only if it was wrong. */
  counted?: CountedGuess;
}

/**
 * The one way to judge a secret on this phone. Nobody hears the verdict, and nothing comes of it, before the guess is on
 * record if it was wrong. So neither a full disk nor killing the app at the right moment buys a free one: when this rejects,
 * nothing was judged. A right one counts for nothing from the start, however often its owner ends an app that is slow.
 */
export async function judgeGuess<Verdict extends string>(
  account: string,
  secret: GuessedSecret,
  judge: () => Promise<Verdict>,
): Promise<JudgedGuess<Verdict>> {
  const verdict = await judge();
  if (verdict === "wrong") return { verdict, counted: await countGuess(account, secret) };
  // 0 would say that it was never typed, and a clock can be set that far back.
  const reverseTypedAt = verdict === "reverse" ? Math.max(1, getAccurateTime()) : undefined;
  await passAttempt(account, secret, reverseTypedAt);
  return { verdict };
}

/** What to tell whoever is refused for guesses, at the PIN for those before `latest`; empty while nobody is. */
export async function lockoutOf(account: string, latest?: CountedGuess): Promise<string> {
  const { pin, password } = await getLockouts(account);
  return lockoutNotice(latest ? latest.before : pin) || lockoutNotice(password) || "";
}

/** The secret that has to be replaced before the account opens here again, if there were too many guesses at one. */
export async function lockedForGood(account: string): Promise<GuessedSecret | undefined> {
  const lockouts = await getLockouts(account);
  const isForGood = (secret: GuessedSecret) =>
    lockouts[secret]?.totalDuration === EWrongPinTimes.PERMANENT;
  return (["pin", "password"] as const).find(isForGood);
}

/** The secret that was guessed at has been replaced, by somebody who has proven the account. */
export async function forgetGuesses(account: string, secret: GuessedSecret): Promise<void> {
  await deleteLockedAccount(account, secret);
  if (secret !== "pin") return;
  prefs.LOCKOUT_OWED.of(account).remove();
  prefs.DECOY_TAKEN_FOR_PIN.of(account).remove();
  await beginWarningsAnew(account);
}

async function isDecoyOf(account: string, pin: Typed): Promise<boolean> {
  const user = corvelService.get();
  return user.userNumber === account && isDecoy(await createHash(pin), user);
}

async function forgive(account: string, secret: GuessedSecret, right: Typed): Promise<void> {
  if (secret !== "pin" || !(await isDecoyOf(account, right))) return forgetGuesses(account, secret);
  await hideWrongAttempts(account);
  await beginWarningsAnew(account);
}

/**
 * The account's own secret was just typed, which forgives the guesses at it, and at no other. So does the reverse PIN: whoever
 * knows that knows the real one. A decoy only seems to, or the next wrong ones would tell that it is one.
 * Never rejects.
 */
export const forgiveGuesses = (account: string, secret: GuessedSecret, right: Typed) =>
  tolerate("Forgiving the wrong attempts", forgive(account, secret, right));

const areGuessesSpent = async (account: string): Promise<boolean> =>
  Boolean(corvelService.get().isDecoyPinEnabled) &&
  (await countBesideDecoy(account)) >= GUESSES_BESIDE_DECOY;

/**
 * A decoy seems to forgive the guesses, and mustn't win anybody new ones. After too many since the real PIN was last typed,
 * nothing but a decoy opens the lock, until a day has gone by or the owner has signed in anew.
 */
export const isPastGuessing = async (account: string, pin: Typed): Promise<boolean> =>
  (await areGuessesSpent(account)) && !(await isDecoyOf(account, pin));

const warningAfter = (onScreenCount: number) => wrongAttemptInfo(onScreenCount - 1);

/** Of earlier wrong PINs, for a lock that has just come. */
export const warningOnRecord = (): WrongAttemptInfo => ({
  ...warningAfter(corvelService.get().onScreenCount || 0),
  isOnRecord: true,
});

/** The warning after a wrong PIN. The record has its count too, for a lock that has just come. */
export async function warnOfWrongPin(account: string): Promise<WrongAttemptInfo> {
  const row = await updateWrongPinCount(account);
  const onScreenCount = row?.onScreenCount ?? 1;
  // The record's next save writes its own counters over the row's.
  if (corvelService.get().userNumber === account) {
    corvelService.merge({ wrongCount: row?.wrongCount, onScreenCount });
  }
  return warningAfter(onScreenCount);
}

export async function beginWarningsAnew(account: string): Promise<void> {
  if (corvelService.get().userNumber === account) {
    corvelService.merge({ wrongCount: 0, onScreenCount: 0 });
  }
  await resetWrongPinCount(account);
}
