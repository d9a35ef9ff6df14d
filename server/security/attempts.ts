/**
 * How wrong guesses at secrets add up, whichever door they come through. A device that holds the account has a
 * count of its own, which no stranger can raise. All others share one, and are counted by device and by address as well.
 */
import { createCache } from "../cache";
import type { Context } from "../context";
import { type Reason, refuse, unauthorised } from "../refusal";
import { type DeviceRef, holdsAccount } from "../store/devices";
import type { AttemptKind } from "../store/secrets";
import { DAY, dateText, HOUR, MINUTE } from "../time";
import { networkOf } from "./address";
import { handleOf } from "./deviceHandle";
import { createFairQueue, type FairQueue } from "./fairQueue";
import type { Waits } from "./waits";

/** The app locks itself at the fourth wrong attempt; these start at the fifth. */
const FREE_ATTEMPTS = 4;
const LOCKS = [MINUTE, 5 * MINUTE, 15 * MINUTE, HOUR, 6 * HOUR];
const LONGEST_LOCK = DAY;

/** Whose secret is being tried, and from where. */
export interface Guesser extends DeviceRef {
  address: string;
  waits: Waits;
  /** Of the device's session there. Without it, somebody may only have found out the device's id. */
  token?: string;
  /** The device's id came along with the token. Whoever has stolen that doesn't know it. */
  namesDevice?: boolean;
}

export interface Attempt<Result> {
  /**
   * The secret that is locked after misses. Without a kind, misses count against the device and its
   * address alone.
   */
  kind?: AttemptKind;
  /** What was found out, or false when the secret is wrong. */
  test(): Promise<Result | false>;
  refusal: Reason;
  /**
   * A secret that the phone has stored and sends by itself. It proves that the phone knows the
   * account, not that its owner is there. So it forgives no misses: a thief who has the phone would
   * get new guesses.
   */
  stored?: string;
}

export function createAttempts({ store, limiter, underWay }: Context) {
  const { secrets, tokens } = store;
  /** By count. */
  const queues = new Map<string, FairQueue>();
  const refusedFromStore = createCache<true>(10_000);

  /** One at a time per count: guesses sent together would all pass before the first was counted. */
  async function inTurn<Result>(
    count: string,
    { address, udid, waits }: Guesser,
    test: () => Promise<Result>,
  ): Promise<Result> {
    const queue = queues.get(count) ?? createFairQueue(1);
    queues.set(count, queue);
    const testInTime = async () => (underWay.stopping.aborted ? refuse("server_busy") : test());
    try {
      return await queue.run([networkOf(address), address, udid], testInTime, waits);
    } finally {
      if (queue.isIdle() && queues.get(count) === queue) queues.delete(count);
    }
  }

  function refuseWhileLocked(wrong: { count: number; lastAt: number } | null): void {
    if (!wrong || wrong.count <= FREE_ATTEMPTS) return;
    const until = wrong.lastAt + (LOCKS[wrong.count - FREE_ATTEMPTS - 1] ?? LONGEST_LOCK);
    if (until > Date.now()) refuse("account_locked", { lockdate: dateText(until) });
  }

  /** A phone with an outdated secret sends it again and again, and must not lock its owner out. */
  function isRepeat({ account, udid }: DeviceRef, secret: string | undefined): boolean {
    if (secret === undefined) return false;
    const guess = `${account} ${udid} ${secret}`;
    const isKnown = refusedFromStore.has(guess);
    refusedFromStore.set(guess, true);
    return isKnown;
  }

  /** What is missed without a session counts apart, or whoever knows a phone's id could keep its owner out for good. */
  const withoutSession = ({ account, udid }: DeviceRef) => ({ account, udid: handleOf(udid) });

  /**
   * A new PIN or password may have outdated the token, and the answer with a newer one been lost: the device renews by it
   * all the same.
   */
  function hasSession({ account, udid, token = "" }: Guesser): boolean {
    const holder = tokens.find(token);
    return holder?.kind === "user" && holder.account === account && holder.udid === udid;
  }

  async function judge<Result>(
    device: DeviceRef,
    trial: Attempt<Result>,
    { countedAs = device, onMiss }: { countedAs?: DeviceRef; onMiss?: () => void } = {},
  ) {
    const { kind, stored } = trial;
    const result = await trial.test();
    if (result !== false) {
      // A thief may have chosen this PIN himself, and mustn't win new guesses at the owner's with it.
      const isOwners = kind !== "pin" || !store.devices.find(device)?.deferred.newPin;
      if (kind && stored === undefined && isOwners) {
        for (const count of [device, withoutSession(device)]) secrets.forgiveAttempts(count, kind);
      }
      return result;
    }
    if (!isRepeat(device, stored)) {
      if (kind) secrets.addWrongAttempt(countedAs, kind);
      onMiss?.();
    }
    return refuse(trial.refusal);
  }

  /**
   * A guess is counted before it is tested, and given back if it was right: guesses at different
   * accounts run side by side.
   */
  function spendGuess({ udid, address }: Guesser): () => void {
    const shared = limiter.shareOf("wrongSecrets", address, udid);
    shared.check();
    const own = limiter.spend("wrongSecretsByDevice", udid);
    const others = shared.count();
    return () => {
      own();
      others();
    };
  }

  async function judgeStranger<Result>(claim: Guesser, trial: Attempt<Result>): Promise<Result> {
    if (trial.kind) refuseWhileLocked(secrets.wrongAttemptsByStrangers(claim.account, trial.kind));
    const giveBack = spendGuess(claim);
    let isMiss = false;
    try {
      const onMiss = () => {
        isMiss = true;
      };
      return await judge(claim, trial, { onMiss });
    } finally {
      if (!isMiss) giveBack();
    }
  }

  /**
   * The device that holds the account and answers for this one's misses. One that is being linked has shown no
   * secret yet, and whoever has its phone's token can register many.
   */
  function holderFor(claim: Guesser): DeviceRef | null {
    const device = store.devices.find(claim);
    if (!holdsAccount(device)) return null;
    return device?.linkingSince ? store.devices.primaryOf(claim.account) : device;
  }

  /** Refuses while its misses lock the secret there. Gives the device for which another one counts. */
  function countFor(claim: Guesser, holder: DeviceRef, kind: AttemptKind): DeviceRef {
    const countedAs = hasSession(claim) ? holder : withoutSession(holder);
    // What the session has missed counts for both. Whoever has the phone, and a client of his own, has guesses at either:
    // that is the price of never shutting its owner out.
    for (const count of [holder, countedAs]) {
      refuseWhileLocked(secrets.wrongAttemptsBy(count, kind));
    }
    return countedAs;
  }

  /**
   * A stolen token that is minutes old has one miss at most, so it never locks the phone. The phone itself renews its token, for
   * which it names itself and shows the password, and asks again.
   */
  function refuseStolen(claim: Guesser, holder: DeviceRef, kind: AttemptKind): void {
    const { token = "", namesDevice } = claim;
    const missed = !namesDevice && hasSession(claim) && secrets.wrongAttemptsBy(holder, kind);
    if (missed && !tokens.isNew(token, missed.lastAt)) throw unauthorised();
  }

  function attempt<Result>(claim: Guesser, trial: Attempt<Result>): Promise<Result> {
    const { account } = claim;
    const { kind } = trial;
    const holder = holderFor(claim);
    if (!kind || !holder) return inTurn(account, claim, () => judgeStranger(claim, trial));
    return inTurn(`${account} ${holder.udid}`, claim, async () => {
      const countedAs = countFor(claim, holder, kind);
      refuseStolen(claim, holder, kind);
      return judge(holder, trial, { countedAs });
    });
  }

  /**
   * For a question whose answer tells something of a secret, whatever it is. It counts at once, and nothing forgives it. The
   * same one, asked again for want of an answer, tells nothing more.
   */
  function spendAttempt(claim: Guesser, kind: AttemptKind, question: string): void {
    const holder = holderFor(claim);
    if (!holder) refuseWhileLocked(secrets.wrongAttemptsByStrangers(claim.account, kind));
    const countedAs = holder ? countFor(claim, holder, kind) : claim;
    if (!isRepeat(claim, `${kind} ${question}`)) secrets.addWrongAttempt(countedAs, kind);
  }

  return { attempt, spendAttempt };
}
