import type { Context } from "../context";
import { Refusal, refuse } from "../refusal";
import type { DeviceRef } from "../store/devices";
import type { CodePurpose, SecretKind } from "../store/secrets";
import { type Attempt, createAttempts, type Guesser } from "./attempts";
import { endDeferredPin } from "./secondStep";

/** The address that a code is mailed to, where that is the account's own already. */
const MAILED_TO: Partial<Record<CodePurpose, "recoveryEmail" | "twoStepEmail">> = {
  recovery: "recoveryEmail",
  secondStep: "twoStepEmail",
};

/** The one way to test a secret. Misses are counted in `attempts.ts`. */
export function createGuard(context: Context) {
  const { store, hasher } = context;
  const { secrets } = store;
  const { attempt, spendAttempt } = createAttempts(context);

  /** A PIN that the device has replaced by a proof, and which waits for the mailed code. */
  const newPinOf = (device: DeviceRef) => store.devices.find(device)?.deferred.newPin;

  const isReverseOn = ({ account }: DeviceRef) =>
    store.accounts.get(account).profile.isReversePinEnabled;

  /** It was the account's present PIN, or its reverse. */
  function noteShown(claim: Guesser, kind: SecretKind): void {
    const isPin = kind === "pin";
    if (isPin && store.devices.find(claim)?.owesNewPin) store.devices.setOwesNewPin(claim, false);
    if (isPin || (kind === "reversedPin" && isReverseOn(claim))) endDeferredPin(context, claim);
  }

  function hashFor(claim: Guesser, kind: SecretKind): string | null {
    const newPin = newPinOf(claim);
    // Whoever has chosen that PIN may not be the owner, and would erase his chats.
    if (newPin && kind === "reversedPin") return null;
    const hashes: Partial<Record<SecretKind, string | undefined>> = newPin?.hashes ?? {};
    return hashes[kind] ?? secrets.hashOf(claim.account, kind);
  }

  async function matches(claim: Guesser, kind: SecretKind, secret: string) {
    const hash = hashFor(claim, kind);
    // A secret that was replaced meanwhile wins nothing.
    const isRight = (await hasher.matches(claim, secret, hash)) && hash === hashFor(claim, kind);
    if (isRight && !newPinOf(claim)) noteShown(claim, kind);
    return isRight;
  }

  /**
   * Whoever had the owner's phone may have chosen a new PIN there by a proof. Its owner, who hasn't forgotten his
   * own, types that, or its reverse, and is rid of the other.
   */
  async function voidsNewPin(
    claim: Guesser,
    digest: string,
    kind: "pin" | "reversedPin" = "pin",
  ): Promise<boolean> {
    const own = secrets.hashOf(claim.account, kind);
    if (!newPinOf(claim) || !(await hasher.matches(claim, digest, own))) return false;
    if (own !== secrets.hashOf(claim.account, kind)) return false;
    if (kind === "reversedPin" && !isReverseOn(claim)) return false;
    noteShown(claim, kind);
    return true;
  }

  /** Tries the secret without what keyboards add, and then as it was typed: older secrets were stored with that. */
  const matchesEither = async (claim: Guesser, kind: SecretKind, plain: string, secret: string) =>
    (await matches(claim, kind, plain)) || (plain !== secret && matches(claim, kind, secret));

  /** Until an account has a password of its own, its password is made from the PIN. */
  const hasOwnPassword = ({ account }: DeviceRef) =>
    store.accounts.get(account).profile.isPsdChange;

  const passwordAttempt = (claim: Guesser, digest: string, other?: string): Attempt<boolean> => ({
    kind: hasOwnPassword(claim) ? "password" : "pin",
    test: async () =>
      (await matches(claim, "password", digest)) ||
      (other !== undefined && matches(claim, "password", other)),
    refusal: "invalid-creds",
  });

  const pinAttempt = (claim: Guesser, digest: string): Attempt<boolean> => ({
    kind: "pin",
    test: () => matches(claim, "pin", digest),
    refusal: "invalid-creds",
  });

  /** The reversed digits count only where their owner has switched that on: they erase data. */
  const eitherPinAttempt = (claim: Guesser, digest: string): Attempt<{ isReversed: boolean }> => ({
    kind: "pin",
    async test() {
      if (await matches(claim, "pin", digest)) return { isReversed: false };
      // Compared in any case, or the time that it takes would tell whoever guesses that they count.
      const isReversed = await matches(claim, "reversedPin", digest);
      return isReverseOn(claim) && isReversed && { isReversed };
    },
    refusal: "invalid-creds",
  });

  /**
   * An owner who only believed that he had forgotten his PIN may have chosen the very same again. It needs no code. But
   * whoever has his phone and a proof could choose one PIN after the other to find the owner's. So each comparison is a
   * guess, with a count of its own: past that, the code is needed in any case, and the new PIN still isn't refused.
   */
  async function isOwnChosenAnew(claim: Guesser, digest: string): Promise<boolean> {
    const { newPin, isCodeForPin } = store.devices.find(claim)?.deferred ?? {};
    if (!newPin || !isCodeForPin) return false;
    try {
      return await attempt(claim, {
        kind: "chosenPin",
        test: () => voidsNewPin(claim, digest),
        refusal: "invalid-creds",
      });
    } catch (error) {
      if (error instanceof Refusal) return false;
      throw error;
    }
  }

  /** For the doors at which somebody has just typed the secret. The right one forgives his misses at it. */
  const typed = {
    pin: (claim: Guesser, digest: string) =>
      attempt(claim, {
        ...pinAttempt(claim, digest),
        test: async () =>
          (await matches(claim, "pin", digest)) || (await voidsNewPin(claim, digest)),
      }),
    /** For the lock. */
    async pinOrReversed(claim: Guesser, digest: string) {
      const trial = eitherPinAttempt(claim, digest);
      const test = async () =>
        (await trial.test()) ||
        ((await voidsNewPin(claim, digest)) && { isReversed: false }) ||
        ((await voidsNewPin(claim, digest, "reversedPin")) && { isReversed: true });
      const judge = () => attempt(claim, { ...trial, test });
      const verdict = await judge();
      // By now the PIN is simply the account's own, and forgives the misses at it.
      return (await isOwnChosenAnew(claim, digest)) ? judge() : verdict;
    },
    password: (claim: Guesser, digest: string) => attempt(claim, passwordAttempt(claim, digest)),

    /** As a proof beside the PIN: what is made from the PIN proves nothing more than the PIN. */
    ownPassword: (claim: Guesser, digest: string) =>
      attempt(claim, {
        kind: "password",
        test: async () => hasOwnPassword(claim) && matches(claim, "password", digest),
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
  };

  /** For the doors at which phones send what they have stored. */
  const stored = {
    pin: (claim: Guesser, digest: string) =>
      attempt(claim, { ...pinAttempt(claim, digest), stored: digest }),
    pinOrReversed: (claim: Guesser, digest: string) =>
      attempt(claim, { ...eitherPinAttempt(claim, digest), stored: digest }),
    /** `other` will do as well, so it is as much of a guess. */
    password: (claim: Guesser, digest: string, other?: string) =>
      attempt(claim, {
        ...passwordAttempt(claim, digest, other),
        stored: [digest, other].join(" "),
      }),
  };

  return {
    typed,
    stored,

    /**
     * A phone whose data was put back to an earlier state goes by a former PIN. It gets a token all the same where the
     * account has a password of its own, and owes the present PIN from then on. Tried only once, so nobody finds that out.
     */
    async notePinOf(claim: Guesser, digest: string): Promise<void> {
      if (!hasOwnPassword(claim) || store.devices.find(claim)?.owesNewPin !== false) return;
      const judgedBy = hashFor(claim, "pin");
      const isPresent = await matches(claim, "pin", digest);
      // It may have been changed meanwhile, and on this very phone.
      if (!isPresent && judgedBy === hashFor(claim, "pin"))
        store.devices.setOwesNewPin(claim, true);
    },

    /**
     * To be called before somebody hears whether the PIN that he chooses is one backwards which he may not know: that is as
     * much of a guess at it.
     */
    spendChoice: (claim: Guesser, chosen: string, { waitsForCode = false } = {}): void =>
      spendAttempt(claim, waitsForCode ? "formerPinByProof" : "formerPin", chosen),

    /** Where codes for a recovery go. It opens nothing, so no miss keeps its owner from asking. */
    recoveryEmail: (claim: Guesser, email: string) =>
      attempt(claim, {
        test: async () => email === store.accounts.get(claim.account).profile.recoveryEmail,
        refusal: "not_matched",
      }),

    /**
     * Uses the code up, and gives the address it was mailed to. It is the asking device's own and allows a
     * few tries, so nobody can guess it, or lock it for somebody else.
     */
    async code(claim: Guesser, purpose: CodePurpose, digest: string): Promise<string> {
      const code = secrets.tryCode(claim, purpose) ?? refuse("expired");
      if (!(await hasher.matches(claim, digest, code.hash))) refuse("not_matched");
      // The owner may have given up that mailbox because somebody else reads it.
      const address = MAILED_TO[purpose];
      if (address && store.accounts.get(claim.account).profile[address] !== code.email) {
        refuse("expired");
      }
      // A code that is tried twice at the same moment works once.
      if (!secrets.removeCode(claim, purpose)) refuse("expired");
      return code.email;
    },
  };
}

export type Guard = ReturnType<typeof createGuard>;
