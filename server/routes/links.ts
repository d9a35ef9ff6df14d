import { z } from "zod";
import { createChatID } from "@/wire/chatId";
import * as field from "../http/fields";
import { type Reason, refuse } from "../refusal";
import type { Link } from "../store/links";
import { groupLinkOf } from "../views/group";
import { nameForContact } from "../views/referral";
import type { Workplace } from "./family";

const byKey = z.object({ key: field.text().min(1) });

export function linkRoutes({ app, main, store, limiter, events, publicUrl }: Workplace): void {
  const { links, contacts, accounts } = store;
  const urlOf = (key: string) => `${publicUrl()}/invite/${key}`;
  const nameOf = (number: string) => accounts.get(number).profile.userName;

  function create(owner: string, kind: Link["kind"]): string {
    limiter.spend("links", owner);
    return links.create(owner, kind);
  }

  const areFriends = (one: string, other: string) =>
    contacts.between(one, other).isFriend && contacts.between(other, one).isFriend;

  /** A share link invites one person; a QR link anybody, until it is replaced. */
  function obstacle(link: Link, visitor: string): Reason | null {
    if (link.owner === visitor) return "not_possible";
    if (link.expiresAt !== null && link.expiresAt <= Date.now()) return "expired";
    if (accounts.get(link.owner).state !== "active") return "not_found";
    if (contacts.isBlockedEitherWay(link.owner, visitor)) return "not_possible";
    // Whoever was removed since may still have it, or a photo of the code.
    const { isFriend, removedAt } = contacts.between(link.owner, visitor);
    if (!isFriend && removedAt > link.createdAt) return "expired";
    const isSpent = link.kind === "share" && link.isUsed;
    return isSpent && !areFriends(visitor, link.owner) ? "expired" : null;
  }

  main.user("GET users/sharelink", field.nothing, (_, { account }) =>
    urlOf(create(account, "share")),
  );

  main.user("GET users/qrlink", field.nothing, (_, { account }) =>
    urlOf(links.currentQrKey(account) ?? create(account, "qr")),
  );

  main.user("GET users/reset", field.nothing, (_, { account }) =>
    store.transaction(() => {
      links.expireQrLink(account);
      return urlOf(create(account, "qr"));
    }),
  );

  main.user("GET users/linkinfo", byKey, ({ key }, { account }) => {
    // One that has long expired is forgotten.
    const link = links.find(key) ?? refuse("expired");
    if (link.kind === "business") refuse("not_matched");
    const reason = obstacle(link, account);
    // Whoever has blocked the owner may know why; whom the owner has blocked isn't told.
    const isOwnBlock = reason === "not_possible" && contacts.between(account, link.owner).isBlocked;
    if (reason) refuse(reason, isOwnBlock ? { userNumber: link.owner } : {});

    const userNumber = link.owner;
    if (areFriends(account, userNumber)) refuse("already_friends", { userNumber });
    const chat = store.conversations.member(createChatID(account, userNumber), account);
    if (chat?.isSpam && !chat.isDeleted) refuse("already_in_spam", { userNumber });
    links.addVisit(account, key);
    return { userNumber, userName: nameOf(userNumber) };
  });

  main.user("GET users/linkaction", byKey, ({ key }, { account }) =>
    links.removeVisit(account, key),
  );

  // This makes both friends of each other, so the number alone isn't enough: the caller must just
  // have opened one of that person's links.
  main.user(
    "POST userFriend/link",
    z.object({ friendNumber: field.userNumber }),
    ({ friendNumber }, caller) => {
      const { account } = caller;
      // The answer to the first request was lost.
      if (areFriends(account, friendNumber) && !contacts.isBlockedEitherWay(account, friendNumber))
        return;
      const visited = links.visitedLately(account, friendNumber);
      const link = visited.find((candidate) => !obstacle(candidate, account)) ?? refuse("expired");
      limiter.hold("contacts", contacts.friendsBeside(account, friendNumber) + 1);
      function befriend(owner: string, other: string): void {
        // A former contact is still on record, under his bare number.
        const { isFriend, name } = contacts.between(owner, other);
        contacts.befriend(owner, other, isFriend ? name : nameForContact(store, owner, other));
      }
      store.transaction(() => {
        befriend(account, friendNumber);
        befriend(friendNumber, account);
        links.markUsed(link.key);
        // Else he could come back uninvited once the owner has removed him.
        for (const { key } of visited) links.removeVisit(account, key);
      });
      events.emit("befriended", { ...caller, other: friendNumber });
    },
  );

  main.device("POST users/bizlinkinfo", byKey, ({ key }) => {
    const link = links.find(key);
    if (link?.kind !== "business") refuse("not_found");
    return { Quon: link.owner, displayName: nameOf(link.owner) };
  });

  for (const [path, linkOf] of Object.entries({
    "/invite/:key": urlOf,
    "/group/:key": (key: string) => groupLinkOf({ publicUrl }, key),
  })) {
    app.get<{ Params: { key: string } }>(path, (request, reply) =>
      reply.redirect(`/?${new URLSearchParams({ link: linkOf(request.params.key) })}`),
    );
  }
}
