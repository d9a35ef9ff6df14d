import { createChatID, partnerInChat } from "@/wire/chatId";
import { type Reason, refuse } from "../refusal";
import { mapped, type Steps } from "../steps";
import type { Store } from "../store";
import type { Account } from "../store/accounts";
import type { Limiter } from "./limiter";

/** A signed-in caller, over HTTP or on a socket. */
export interface Asker {
  account: string;
  address: string;
}

export interface Claimant {
  address: string;
  udid: string;
  isVouchedFor?: boolean;
}

function among(numbers: string[], circle: string[]): string[] {
  const members = new Set(circle);
  return [...new Set(numbers)].filter((number) => members.has(number));
}

/**
 * The one way to learn whether a number or a login ID exists. Numbers have only nine digits:
 * whoever keeps asking for ones that don't exist is stopped.
 */
export function createLookups(store: Store, limiter: Limiter) {
  const { accounts, contacts, conversations, devices } = store;

  /** `who` is a device, or an account. */
  const missesOf = (address: string, who: string) => limiter.shareOf("missedLookups", address, who);

  const areAcquainted = (asker: string, number: string) =>
    asker === number ||
    contacts.haveMet(asker, number) ||
    conversations.member(createChatID(asker, number), asker) !== null;

  const partnersOf = (asker: string) =>
    conversations.idsOf(asker).flatMap((chatId) => partnerInChat(chatId, asker) ?? []);

  return {
    /**
     * Somebody else's account, for one who is signed in. Acquaintances are always found; with `orFormer`, also once they
     * have closed theirs.
     */
    person({ account: asker, address }: Asker, number: string, orFormer = false): Account {
      const isStranger = !areAcquainted(asker, number);
      if (isStranger) {
        limiter.check("missedLookups", asker);
        missesOf(address, asker).check();
      }
      const account = accounts.find(number);
      if (account && (account.state !== "closed" || (orFormer && !isStranger))) return account;
      // A closed account's number is no guess: phones still have it in old messages, and ask by themselves.
      if (isStranger && !account) {
        limiter.count("missedLookups", asker);
        missesOf(address, asker).count();
      }
      // Upon "friend_deleted", a phone erases their chat. Whoever had blocked him keeps that.
      const isKept = contacts.between(asker, number).isBlocked;
      return refuse(account && !isKept ? "friend_deleted" : "friend_not_exists");
    },

    /** For a whole list of numbers: strangers drop out, whether they exist or not. */
    *knownAmong(asker: string, numbers: string[]): Steps<string[]> {
      const circles = yield* mapped(
        [contacts.keptNumbersOf, contacts.whoAdded, partnersOf],
        (circleOf) => circleOf(asker),
      );
      return among(numbers, circles.flat());
    },

    /**
     * Picks the numbers that are worth asking the gate about. The gate would admit none of the
     * others, but take longer over a number that exists, and so give it away. The result includes
     * people who have blocked the asker, so it is never shown to him.
     */
    acquaintedAmong: (asker: string, numbers: string[]) =>
      among(numbers, [...contacts.metBy(asker), ...partnersOf(asker)]),

    /**
     * For a device that isn't signed in. It finds its own accounts whatever its neighbours have asked for. Where no
     * token vouches for its id, anybody can make up ever new ones, so all of these have one small share.
     */
    byNumber(
      { address, udid, isVouchedFor = true }: Claimant,
      number: string,
      ifNeverOpened: Reason = "user_not_found",
    ): Account {
      const misses = missesOf(address, isVouchedFor ? udid : address);
      if (!devices.find({ account: number, udid })) misses.check();
      const account = accounts.findOpen(number);
      if (account) return account;
      misses.count();
      return refuse(accounts.find(number) ? "user_not_found" : ifNeverOpened);
    },

    /** Names can be guessed without missing much, so here every question counts. */
    byLoginId({ address, udid }: { address: string; udid: string }, loginId: string) {
      const misses = missesOf(address, udid);
      misses.check();
      misses.count();
      return accounts.findByLoginId(loginId);
    },
  };
}

export type Lookups = ReturnType<typeof createLookups>;
