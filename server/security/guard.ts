import { LRUCache } from "lru-cache";
import { createKeyedQueue } from "@/wire/keyedQueue";
import type { Context } from "../context";
import { type Reason, refuse } from "../refusal";
import { type DeviceRef, holdsAccount } from "../store/devices";
import type { AttemptKind, CodePurpose, SecretKind } from "../store/secrets";
import { DAY, dateText, HOUR, MINUTE } from "../time";

/** The app locks itself at the fourth wrong attempt; these start at the fifth. */
const FREE_ATTEMPTS = 4;
const LOCKS = [MINUTE, 5 * MINUTE, 15 * MINUTE, HOUR, 6 * HOUR];
const LONGEST_LOCK = DAY;

/** Whose secret is being tried, and from where. */
export interface Guesser extends DeviceRef {
  address: string;
}

interface Attempt<Result> {
  kind: AttemptKind;
  /** What was found out, or false when the secret is wrong. */
  test(): Promise<Result | false>;
  refusal: Reason;
  /** Asked after a miss: was it only the last miss once more? */
  isRepeat?(): boolean;
}

/**
 * The one way to test a secret, so that wrong attempts add up whichever door they come through.
 * A device that holds the account has a count of its own, which no stranger can raise. All others
 * share one, and are counted by device and by address as well.
 */
export function createGuard({ store, limiter, hasher }: Context) {
  const { secrets } = store;
  // One at a time per count: guesses sent together would all pass before the first was counted.
  const inTurn = createKeyedQueue();
  const lastRefusedRenewal = new LRUCache<string, string>({ max: 10_000 });

  function refuseWhileLocked(wrong: { count: number; lastAt: number } | null): void {
    if (!wrong || wrong.count <= FREE_ATTEMPTS) return;
    const until = wrong.lastAt + (LOCKS[wrong.count - FREE_ATTEMPTS - 1] ?? LONGEST_LOCK);
    if (until > Date.now()) refuse("account_locked", { lockdate: dateText(until) });
  }

  async function judge<Result>(device: DeviceRef, trial: Attempt<Result>, onMiss?: () => void) {
    const result = await trial.test();
    if (result !== false) {
      secrets.forgiveAttempts(device, trial.kind);
      return result;
    }
    if (!trial.isRepeat?.()) {
      secrets.addWrongAttempt(device, trial.kind);
      onMiss?.();
    }
    return refuse(trial.refusal);
  }

  /** Counted beforehand and given back, since guesses at different accounts run side by side. */
  async function judgeStranger<Result>(claim: Guesser, trial: Attempt<Result>): Promise<Result> {
    refuseWhileLocked(secrets.wrongAttemptsByStrangers(claim.account));
    limiter.check("wrongSecretsByDevice", claim.udid);
    const giveBack = limiter.spend("wrongSecretsByAddress", claim.address);
    return judge(claim, trial, () => {
      limiter.count("wrongSecretsByDevice", claim.udid);
      limiter.count("wrongSecretsByAddress", claim.address);
    }).finally(giveBack);
  }

  function attempt<Result>(claim: Guesser, trial: Attempt<Result>): Promise<Result> {
    const { account, udid } = claim;
    if (!holdsAccount(store.devices.find(claim))) {
      return inTurn(account, () => judgeStranger(claim, trial));
    }
    return inTurn(`${account} ${udid}`, async () => {
      refuseWhileLocked(secrets.wrongAttemptsBy(claim));
      return judge(claim, trial);
    });
  }

  async function matches({ account, address }: Guesser, kind: SecretKind, secret: string) {
    const hash = secrets.hashOf(account, kind);
    // A secret that was replaced meanwhile wins nothing.
    return (await hasher.matches(address, secret, hash)) && hash === secrets.hashOf(account, kind);
  }

  /** Without what a keyboard adds, or just as it came: older ones were kept with that. */
  const matchesEither = async (claim: Guesser, kind: SecretKind, plain: string, secret: string) =>
    (await matches(claim, kind, plain)) || (plain !== secret && matches(claim, kind, secret));

  /** Until an account has a password of its own, its password is made from the PIN. */
  const hasOwnPassword = ({ account }: DeviceRef) =>
    store.accounts.get(account).profile.isPsdChange;

  function passwordAttempt(claim: Guesser, digest: string): Attempt<boolean> {
    const kind = hasOwnPassword(claim) ? "password" : "pin";
    return { kind, test: () => matches(claim, "password", digest), refusal: "invalid-creds" };
  }

  return {
    password: (claim: Guesser, digest: string) => attempt(claim, passwordAttempt(claim, digest)),

    /** As a proof beside the PIN: what is made from the PIN proves nothing more than the PIN. */
    ownPassword: (claim: Guesser, digest: string) =>
      attempt(claim, {
        kind: "password",
        test: async () => hasOwnPassword(claim) && matches(claim, "password", digest),
        refusal: "invalid-creds",
      }),

    /** A device with an outdated password retries by itself, and must not lock its owner out. */
    passwordForRenewal: (claim: Guesser, digest: string) =>
      attempt(claim, {
        ...passwordAttempt(claim, digest),
        isRepeat() {
          const device = `${claim.account} ${claim.udid}`;
          const isRepeat = lastRefusedRenewal.get(device) === digest;
          lastRefusedRenewal.set(device, digest);
          return isRepeat;
        },
      }),

    pin: (claim: Guesser, digest: string) =>
      attempt(claim, {
        kind: "pin",
        test: () => matches(claim, "pin", digest),
        refusal: "invalid-creds",
      }),

    /** The reversed digits count only where their owner has switched that on: they erase data. */
    pinOrReversed: (claim: Guesser, digest: string) =>
      attempt(claim, {
        kind: "pin",
        async test() {
          if (await matches(claim, "pin", digest)) return { isReversed: false };
          const { isReversePinEnabled } = store.accounts.get(claim.account).profile;
          const isReversed = isReversePinEnabled && (await matches(claim, "reversedPin", digest));
          return isReversed && { isReversed };
        },
        refusal: "invalid-creds",
      }),

    /** A phone's keyboard begins with a capital, and a computer's doesn't. */
    answers: (claim: Guesser, answers: string) =>
      attempt(claim, {
        kind: "answers",
        test: () => matchesEither(claim, "answers", answers.toLowerCase(), answers),
        refusal: "not_matched",
      }),

    /** A phone's keyboard puts a blank behind a word that it has completed. */
    phrase: (claim: Guesser, phrase: string) =>
      attempt(claim, {
        kind: "phrase",
        test: () => matchesEither(claim, "phrase", phrase.trim(), phrase),
        refusal: "not_matched",
      }),

    /** Uses the code up, and gives the address it was mailed to. */
    code: (claim: Guesser, purpose: CodePurpose, digest: string) =>
      attempt(claim, {
        kind: purpose,
        async test() {
          const code = secrets.findCode(claim.account, purpose) ?? refuse("expired");
          if (!(await hasher.matches(claim.address, digest, code.hash))) return false;
          secrets.removeCode(claim.account, purpose);
          return code.email;
        },
        refusal: "not_matched",
      }),
  };
}

export type Guard = ReturnType<typeof createGuard>;
