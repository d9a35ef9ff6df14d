/*
 * Keeps each account's list of friends, its blocks and its two screenshot lists. Contacts are
 * one-sided: a route changes what the caller holds about somebody, not the reverse. Removing or
 * blocking somebody first awaits a proof from the caller, while adding, renaming and unblocking
 * don't. Routes that read long lists are generators, which look names up in stretches and leave
 * out numbers that come back without a name.
 */
import { z } from "zod";
import * as field from "../http/fields";
import { optional } from "../http/fields";
import { refuse } from "../refusal";
import type { Asker } from "../security/lookups";
import { inStretches, type Steps } from "../steps";
import type { Store } from "../store";
import { nameForContact, referralRecord } from "../views/referral";
import { presentUnlessNew, provePresentUnlessNew } from "./account/proofs";
import type { Workplace } from "./family";

const oneFriend = z.object({ friendNumber: field.userNumber });

/** What somebody writes who isn't wanted is acknowledged and dropped. With a stolen token, nobody may decide who that is. */
const proven = oneFriend.extend(presentUnlessNew.shape);

const LOOKED_UP_AT_ONCE = 500;

/** The names of those of `numbers` whose accounts are open. A whole town may have added somebody. */
function* namesAmong({ accounts }: Store, numbers: readonly string[]): Steps<Map<string, string>> {
  const names = new Map<string, string>();
  // For 1,200 numbers this gives the places 0, 1 and 2, which cover 0-499, 500-999 and 1000-1199.
  // An empty list gives no places, and so an empty map.
  const places = Array.from({ length: Math.ceil(numbers.length / LOOKED_UP_AT_ONCE) }).keys();
  yield* inStretches(places, (place) => {
    const from = place * LOOKED_UP_AT_ONCE;
    const next = accounts.namesAmong(numbers.slice(from, from + LOOKED_UP_AT_ONCE));
    for (const [number, name] of next) names.set(number, name);
  });
  return names;
}

export function friendRoutes(workplace: Workplace): void {
  const { main, shared, store, lookups, limiter } = workplace;
  const { contacts } = store;

  // Refuses the caller's own number before any lookup, so that nobody befriends or blocks himself.
  function somebodyElse(asker: Asker, number: string, orFormer = false) {
    if (number === asker.account) refuse("not_possible", { message: "That's your own number." });
    return lookups.person(asker, number, orFormer);
  }

  main.user("GET userFriend/getuserreferral", oneFriend, ({ friendNumber }, caller) =>
    referralRecord(workplace, caller.account, lookups.person(caller, friendNumber)),
  );

  main.user(
    "POST userFriend",
    oneFriend.extend({ friendName: optional(field.personName) }),
    ({ friendNumber, friendName }, caller) => {
      const { account } = caller;
      somebodyElse(caller, friendNumber);
      // The friend being added is left out of the count and then added as one, so adding an
      // existing friend again doesn't raise it. This must come before the contact is written.
      limiter.hold("contacts", contacts.friendsBeside(account, friendNumber) + 1);
      // An empty name falls back too, not just a missing one.
      const name = friendName || nameForContact(store, account, friendNumber);
      contacts.befriend(account, friendNumber, name);
    },
    { refusesInWords: true },
  );

  main.user(
    "PUT userFriend",
    z.object({ Number: field.userNumber, Name: field.personName.min(1) }),
    (input, { account }) => {
      // `befriend` also creates friends, so without this check a rename could add somebody past
      // the lookup and the limit of the route above.
      if (!contacts.between(account, input.Number).isFriend) refuse("not_found");
      contacts.befriend(account, input.Number, input.Name);
    },
  );

  main.user(
    "POST userFriend/unfreind",
    proven.extend({ upTo: optional(z.number().int()), since: optional(z.number()) }),
    async (input, caller) => {
      await provePresentUnlessNew(workplace, caller, input);
      const { account } = caller;
      const { friendNumber, upTo, since } = input;
      // Compared with undefined because 0 is a valid `upTo`. When `upTo` is given, `since` is
      // ignored.
      if (upTo === undefined) contacts.unfriend(account, friendNumber, since);
      else contacts.unfriendInTurn(account, friendNumber, upTo);
    },
  );

  main.user("POST userFriend/unfriendall", presentUnlessNew, async (proof, caller) => {
    await provePresentUnlessNew(workplace, caller, proof);
    contacts.unfriendAll(caller.account);
  });

  main.user("GET userFriend/getall", field.nothing, function* (_, { account }) {
    const numbers = contacts.friendNumbersOf(account);
    const names = yield* namesAmong(store, numbers);
    // Filtering the original list, rather than reading the map's keys, keeps the order in which
    // the store gave the numbers.
    return numbers.filter((number) => names.has(number)).map((userNumber) => ({ userNumber }));
  });

  main.user("GET userFriend/asfriend", field.nothing, function* (_, { account }) {
    const adders = contacts.whoAdded(account);
    const names = yield* namesAmong(store, adders);
    return adders
      .filter((number) => names.has(number))
      .map((userNumber) => ({ userNumber, userName: names.get(userNumber) }));
  });

  main.user(
    "POST userFriend/block",
    proven.extend({ since: optional(z.number()) }),
    async ({ friendNumber, since = Number.MAX_SAFE_INTEGER, ...proof }, caller) => {
      // The proof comes first, so a caller without it learns nothing about the number from the
      // refusals below.
      await provePresentUnlessNew(workplace, caller, proof);
      const { number } = somebodyElse(caller, friendNumber, true);
      // Drops a block that an unblock has overtaken: with `since` 1000 and an unblock at 2000 it
      // has expired. Equal times pass, and the default is so large that a request without `since`
      // isn't refused here.
      if (contacts.between(caller.account, number).unblockedAt > since) refuse("expired");
      contacts.block(caller.account, number);
    },
  );

  main.user("POST userFriend/unblock", oneFriend, ({ friendNumber }, { account }) =>
    contacts.unblock(account, friendNumber),
  );

  main.user(
    "GET userFriend/blockedfriends",
    z.object({ pagenumber: optional(field.count.min(1)), pagesize: optional(field.count) }),
    function* ({ pagenumber = 1, pagesize }, { account }) {
      const everBlocked = contacts.blockedBy(account);
      const numbers = everBlocked.map(({ other }) => other);
      const names = yield* namesAmong(store, numbers);
      // Filtered before slicing, so that numbers without a name don't leave pages short.
      const blocked = everBlocked.filter(({ other }) => names.has(other));
      // Without a page size, page 1 holds everybody and later pages are empty. With a size of 20,
      // page 3 is the slice from 40 to 60.
      const size = pagesize ?? blocked.length;
      // The caller's own name for somebody is used only while he is still a friend and the name
      // isn't empty; otherwise the account's name is shown.
      return blocked
        .slice((pagenumber - 1) * size, pagenumber * size)
        .map(({ other, isFriend, name }) => ({
          userNumber: other,
          userAlias: (isFriend && name) || names.get(other),
        }));
    },
  );

  // A region without a friends host of its own sends these to the main one.
  for (const router of [shared, main]) {
    router.user(
      "POST userFriend/sspolicy",
      z.object({ FriendIds: field.numberList, ScreenshotPolicy: field.count.max(3) }),
      function* ({ FriendIds, ScreenshotPolicy }, { account }) {
        const known = yield* lookups.knownAmong(account, FriendIds);
        // Hands control back once between the lookup and the write, so the two don't run as one
        // step.
        yield undefined;
        // The policy and the list it goes with change together or not at all.
        store.transaction(() => {
          store.accounts.update(account, { ssPolicy: ScreenshotPolicy });
          contacts.replaceList(account, "onScreenshotList", known);
        });
      },
    );

    router.user(
      "POST userFriend/blockuponss",
      z.object({ FriendIds: field.numberList, BlockUponScreenshot: field.flag }),
      function* ({ FriendIds, BlockUponScreenshot }, { account }) {
        // Turning the setting off stores an empty list, whatever numbers were sent along.
        const known = BlockUponScreenshot ? yield* lookups.knownAmong(account, FriendIds) : [];
        yield undefined;
        contacts.replaceList(account, "blockUponScreenshot", known);
      },
    );
  }
}
