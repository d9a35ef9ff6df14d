import { createChatID } from "@/wire/chatId";
import { refuse } from "../refusal";
import type { Store } from "../store";
import type { Account } from "../store/accounts";
import { HOUR } from "../time";
import { createLimiter } from "./limiter";

const MISSES_PER_ACCOUNT_AND_HOUR = 30;
const MISSES_PER_ADDRESS_AND_HOUR = 100;

/** Numbers have only nine digits: whoever keeps asking for ones that don't exist is stopped. */
export function createLookups(store: Store) {
  const byAccount = createLimiter(MISSES_PER_ACCOUNT_AND_HOUR, HOUR);
  const byAddress = createLimiter(MISSES_PER_ADDRESS_AND_HOUR, HOUR);

  const areAcquainted = (asker: string, number: string) =>
    asker === number ||
    store.contacts.between(asker, number).isFriend ||
    store.contacts.between(number, asker).isFriend ||
    store.conversations.member(createChatID(asker, number), asker) !== null;

  function beforeSignIn(address: string, account: Account | null): Account {
    byAddress.check(address);
    if (account) return account;
    byAddress.count(address);
    return refuse("user_not_found");
  }

  return {
    /** Somebody else's account, for one who is signed in. Acquaintances are always found. */
    person(asker: string, number: string): Account {
      if (!areAcquainted(asker, number)) byAccount.check(asker);
      const account = store.accounts.find(number);
      if (account?.state === "closed") refuse("friend_deleted");
      if (account) return account;
      byAccount.count(asker);
      return refuse("friend_not_exists");
    },

    byNumber: (address: string, number: string) =>
      beforeSignIn(address, store.accounts.findOpen(number)),

    byLoginId: (address: string, loginId: string) =>
      beforeSignIn(address, store.accounts.findByLoginId(loginId)),
  };
}

export type Lookups = ReturnType<typeof createLookups>;
