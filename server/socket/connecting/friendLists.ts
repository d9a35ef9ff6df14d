/*
 * Builds friend records from an owner's contact rows, and separately gathers the numbers around an
 * account from contacts and chats. Both only read the store, and the caller does the sending.
 */
import { partnerInChat } from "@/wire/chatId";
import type { Context } from "../../context";
import { mapped, type Steps } from "../../steps";
import type { Store } from "../../store";
import type { Contact } from "../../store/contacts";
import { referralRecord } from "../../views/referral";

export const FRIENDS_PER_PAGE = 100;

/** The people behind the owner's contact rows, with the owner's screenshot settings for each. */
export function friendRecords(context: Context, owner: string, contacts: Contact[]) {
  const { accounts } = context.store;
  const screenshotPolicy = accounts.get(owner).profile.ssPolicy;
  return contacts.flatMap(({ other, onScreenshotList, blockUponScreenshot }) => {
    const person = accounts.findOpen(other);
    // A contact without an open account yields no record, so the result can be shorter than
    // `contacts`, or empty.
    if (!person) return [];
    return {
      ...referralRecord(context, owner, person),
      screenshotPolicy,
      screenshotPolicyContact: onScreenshotList,
      blockUponScreenshot,
    };
  });
}

/** Everybody whose phone shows the account's name and picture. */
export function* circleOf({ contacts, conversations }: Store, account: string): Steps<string[]> {
  const partnersOf = (number: string) =>
    conversations.idsOf(number).flatMap((chatId) => partnerInChat(chatId, number) ?? []);
  // These are called detached from `contacts`, so they must not depend on `this`.
  const reads = [contacts.friendNumbersOf, contacts.whoAdded, partnersOf];
  const circles = yield* mapped(reads, (read) => read(account));
  // Someone who is both a friend and a chat partner counts once.
  const circle = new Set(circles.flat());
  circle.delete(account);
  return [...circle];
}
