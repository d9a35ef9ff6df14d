import { z } from "zod";
import * as field from "../http/fields";
import { optional } from "../http/fields";
import { refuse } from "../refusal";
import type { Asker } from "../security/lookups";
import { referralRecord } from "../views/referral";
import type { Workplace } from "./family";

const oneFriend = z.object({ friendNumber: field.userNumber });

export function friendRoutes(workplace: Workplace): void {
  const { main, shared, store, lookups, limiter } = workplace;
  const { contacts } = store;

  function somebodyElse(asker: Asker, number: string) {
    if (number === asker.account) refuse("not_possible", { message: "That's your own number." });
    return lookups.person(asker, number);
  }

  main.user("GET userFriend/getuserreferral", oneFriend, ({ friendNumber }, caller) =>
    referralRecord(workplace, caller.account, lookups.person(caller, friendNumber)),
  );

  main.user(
    "POST userFriend",
    oneFriend.extend({ friendName: optional(field.personName) }),
    ({ friendNumber, friendName }, caller) => {
      const { profile } = somebodyElse(caller, friendNumber);
      limiter.hold("contacts", contacts.friendsBeside(caller.account, friendNumber) + 1);
      contacts.befriend(caller.account, friendNumber, friendName || profile.userName);
    },
    { refusesInWords: true },
  );

  main.user(
    "PUT userFriend",
    z.object({ Number: field.userNumber, Name: field.personName.min(1) }),
    (input, { account }) => {
      if (!contacts.between(account, input.Number).isFriend) refuse("not_found");
      contacts.befriend(account, input.Number, input.Name);
    },
  );

  main.user(
    "POST userFriend/unfreind",
    oneFriend.extend({ upTo: optional(z.number().int()) }),
    ({ friendNumber, upTo }, { account }) => contacts.unfriend(account, friendNumber, upTo),
  );

  main.user("POST userFriend/unfriendall", field.nothing, (_, { account }) =>
    contacts.unfriendAll(account),
  );

  main.user("GET userFriend/getall", field.nothing, (_, { account }) => {
    const numbers = contacts.friendNumbersOf(account);
    const open = store.accounts.openAmong(numbers);
    return numbers.filter((number) => open.has(number)).map((userNumber) => ({ userNumber }));
  });

  // A whole town may have added somebody.
  main.user("GET userFriend/asfriend", field.nothing, (_, { account }) => {
    const adders = contacts.whoAdded(account);
    const names = store.accounts.namesAmong(adders);
    return adders
      .filter((number) => names.has(number))
      .map((userNumber) => ({ userNumber, userName: names.get(userNumber) }));
  });

  main.user("POST userFriend/block", oneFriend, ({ friendNumber }, caller) =>
    contacts.block(caller.account, somebodyElse(caller, friendNumber).number),
  );

  main.user("POST userFriend/unblock", oneFriend, ({ friendNumber }, { account }) =>
    contacts.unblock(account, friendNumber),
  );

  main.user(
    "GET userFriend/blockedfriends",
    z.object({ pagenumber: optional(field.count.min(1)), pagesize: optional(field.count) }),
    ({ pagenumber = 1, pagesize }, { account }) => {
      const everBlocked = contacts.blockedBy(account);
      const names = store.accounts.namesAmong(everBlocked.map(({ other }) => other));
      const blocked = everBlocked.filter(({ other }) => names.has(other));
      const size = pagesize ?? blocked.length;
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
      ({ FriendIds, ScreenshotPolicy }, { account }) =>
        store.transaction(() => {
          store.accounts.update(account, { ssPolicy: ScreenshotPolicy });
          contacts.replaceList(account, "onScreenshotList", lookups.knownAmong(account, FriendIds));
        }),
    );

    router.user(
      "POST userFriend/blockuponss",
      z.object({ FriendIds: field.numberList, BlockUponScreenshot: field.flag }),
      ({ FriendIds, BlockUponScreenshot }, { account }) =>
        contacts.replaceList(
          account,
          "blockUponScreenshot",
          BlockUponScreenshot ? lookups.knownAmong(account, FriendIds) : [],
        ),
    );
  }
}
