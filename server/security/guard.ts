import { createKeyedQueue } from "@/wire/keyedQueue";
import { type Reason, refuse } from "../refusal";
import type { Store } from "../store";
import type { AttemptKind, CodePurpose, SecretKind } from "../store/secrets";
import { DAY, dateText, HOUR, MINUTE } from "../time";
import { matchesHash } from "./hashing";
import type { Limiter } from "./limiter";

/** The app locks itself at the fourth wrong attempt; these start at the fifth. */
const FREE_ATTEMPTS = 4;
const LOCKS = [MINUTE, 5 * MINUTE, 15 * MINUTE, HOUR, 6 * HOUR];
const LONGEST_LOCK = DAY;

/** Whose secret is being tried, and from which device. */
export interface Claim {
  account: string;
  udid: string;
}

interface Attempt<Result> {
  kind: AttemptKind;
  /** What was found out, or false when the secret is wrong. */
  test(): Promise<Result | false>;
  refusal: Reason;
  /** Asked after a miss: was it only the last miss once more? */
  isRepeat?(): boolean;
}

/** The one way to test a secret, so that wrong attempts add up whichever door they come through. */
export function createGuard(store: Store, limiter: Limiter) {
  // One at a time per account: guesses sent together would all pass before the first was counted.
  const inTurn = createKeyedQueue();
  const lastRefusedRenewal = new Map<string, string>();

  function refuseWhileLocked(account: string): void {
    const wrong = store.secrets.wrongAttempts(account);
    if (!wrong || wrong.count <= FREE_ATTEMPTS) return;
    const until = wrong.lastAt + (LOCKS[wrong.count - FREE_ATTEMPTS - 1] ?? LONGEST_LOCK);
    if (until > Date.now()) refuse("account_locked", { lockdate: dateText(until) });
  }

  function attempt<Result>({ account, udid }: Claim, trial: Attempt<Result>): Promise<Result> {
    return inTurn(account, async () => {
      refuseWhileLocked(account);
      limiter.check("wrongSecretsByDevice", udid);
      const result = await trial.test();
      if (result !== false) {
        store.secrets.forgiveAttempts(account, trial.kind);
        return result;
      }
      if (!trial.isRepeat?.()) {
        store.secrets.addWrongAttempt(account, trial.kind);
        limiter.count("wrongSecretsByDevice", udid);
      }
      return refuse(trial.refusal);
    });
  }

  const matches = ({ account }: Claim, kind: SecretKind, secret: string) =>
    matchesHash(secret, store.secrets.hashOf(account, kind));

  function passwordAttempt(claim: Claim, digest: string): Attempt<boolean> {
    // Until an account has a password of its own, its password is made from the PIN.
    const kind = store.accounts.get(claim.account).profile.isPsdChange ? "password" : "pin";
    return { kind, test: () => matches(claim, "password", digest), refusal: "invalid-creds" };
  }

  return {
    password: (claim: Claim, digest: string) => attempt(claim, passwordAttempt(claim, digest)),

    /** A device with an outdated password retries by itself, and must not lock its owner out. */
    passwordForRenewal: (claim: Claim, digest: string) =>
      attempt(claim, {
        ...passwordAttempt(claim, digest),
        isRepeat() {
          const device = `${claim.account} ${claim.udid}`;
          const isRepeat = lastRefusedRenewal.get(device) === digest;
          lastRefusedRenewal.set(device, digest);
          return isRepeat;
        },
      }),

    pin: (claim: Claim, digest: string) =>
      attempt(claim, {
        kind: "pin",
        test: () => matches(claim, "pin", digest),
        refusal: "invalid-creds",
      }),

    /** The reversed digits count only where their owner has switched that on: they erase data. */
    pinOrReversed: (claim: Claim, digest: string) =>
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

    proof: (claim: Claim, kind: "phrase" | "answers", secret: string) =>
      attempt(claim, { kind, test: () => matches(claim, kind, secret), refusal: "not_matched" }),

    /** Uses the code up, and gives the address it was mailed to. */
    code: (claim: Claim, purpose: CodePurpose, digest: string) =>
      attempt(claim, {
        kind: purpose,
        async test() {
          const code = store.secrets.findCode(claim.account, purpose) ?? refuse("expired");
          if (!(await matchesHash(digest, code.hash))) return false;
          store.secrets.removeCode(claim.account, purpose);
          return code.email;
        },
        refusal: "not_matched",
      }),
  };
}

export type Guard = ReturnType<typeof createGuard>;
