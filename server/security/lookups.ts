import { createChatID } from "@/wire/chatId";
import { refuse } from "../refusal";
import type { Store } from "../store";
import type { Account } from "../store/accounts";
import type { Limiter } from "./limiter";

/** A signed-in caller, over HTTP or on a socket. */
export interface Asker {
  account: string;
  address: string;
}

/** Numbers have only nine digits: whoever keeps asking for ones that don't exist is stopped. */
export function createLookups(store: Store, limiter: Limiter) {
  const areAcquainted = (asker: string, number: string) =>
    asker === number ||
    store.contacts.between(asker, number).isFriend ||
    store.contacts.between(number, asker).isFriend ||
    store.conversations.member(createChatID(asker, number), asker) !== null;

  function beforeSignIn(address: string, account: Account | null): Account {
    limiter.check("missedLookupsByAddress", address);
    if (account) return account;
    limiter.count("missedLookupsByAddress", address);
    return refuse("user_not_found");
  }

  return {
    /** Somebody else's account, for one who is signed in. Acquaintances are always found. */
    person({ account: asker, address }: Asker, number: string): Account {
      if (!areAcquainted(asker, number)) {
        limiter.check("missedLookups", asker);
        limiter.check("missedLookupsByAddress", address);
      }
      const account = store.accounts.find(number);
      if (account?.state === "closed") refuse("friend_deleted");
      if (account) return account;
      limiter.count("missedLookups", asker);
      limiter.count("missedLookupsByAddress", address);
      return refuse("friend_not_exists");
    },

    byNumber: (address: string, number: string) =>
      beforeSignIn(address, store.accounts.findOpen(number)),

    byLoginId: (address: string, loginId: string) =>
      beforeSignIn(address, store.accounts.findByLoginId(loginId)),
  };
}

export type Lookups = ReturnType<typeof createLookups>;
