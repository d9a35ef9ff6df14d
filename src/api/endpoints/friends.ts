import * as z from "zod/mini";
import { referralRecordSchema, textOrEmpty } from "@/wire/records/account";
import { createAccountQueue } from "../requests/accountQueue";
import { path } from "../requests/path";
import { accepted, reply } from "../requests/reply";
import { friendsPost, get, post, put, withStoredPassword } from "../requests/userForms";

export interface Friend {
  friendNumber: string;
}

const numbers = z.array(z.object({ userNumber: z.string() }));
const namedNumbers = z.array(z.object({ userNumber: z.string(), userName: textOrEmpty }));
const blocked = z.array(z.object({ userNumber: z.string(), userAlias: textOrEmpty }));

/** Several at once, so that a question on a dead line doesn't hold up the others. */
const REFERRALS_AT_ONCE = 5;
const referralQueue = createAccountQueue({ width: REFERRALS_AT_ONCE });

/** Looks a person up, a few at a time. Refused with "friend_not_exists" or "friend_deleted". */
export const getUserReferral = (friendNumber: string) =>
  referralQueue(() =>
    reply(get(path`UserFriend/getuserreferral?friendNumber=${friendNumber}`), referralRecordSchema),
  );

export const addFriend = (body: Friend & { friendName: string }) => reply(post("userFriend", body));

export const addFriendFromLink = (body: Friend) => reply(post("userFriend/link", body));

export const updateFriend = (body: { Number: string; Name: string }) =>
  accepted(put("UserFriend", body));

/**
 * With `since` or `upTo`, only one who was added no later than that. The account itself has removed him at `since`, or he has
 * ended the friendship at `upTo`.
 */
export const removeFriend = (body: Friend & { since?: number; upTo?: number }) =>
  accepted(post("UserFriend/unfreind", withStoredPassword(body)));

export const getAllFriends = () => reply(get("userFriend/getall"), numbers);

export const getFriendsWhoAddedMe = () => reply(get("UserFriend/asfriend"), namedNumbers);

/** With `since`, the server refuses if a block has been lifted after that. */
export const blockFriend = (body: Friend & { since?: number | undefined }) =>
  accepted(post("UserFriend/block", withStoredPassword(body)));

export const unblockFriend = (body: Friend) => accepted(post("UserFriend/unblock", body));

/** Pages count from 1. */
export const getBlockedUser = ({
  pagenumber,
  pagesize,
}: {
  pagenumber: number;
  pagesize: number;
}) =>
  reply(
    get(path`userFriend/blockedfriends?pagenumber=${pagenumber}&pagesize=${pagesize}`),
    blocked,
  );

export const getBlockedFriends = () => reply(get("userFriend/blockedfriends"), blocked);

/** `FriendIds` joins by commas the contacts that policy 2 excepts or policy 3 names. */
export const updateSSPolicy = (body: { FriendIds: string; ScreenshotPolicy: 0 | 1 | 2 | 3 }) =>
  accepted(friendsPost("UserFriend/sspolicy", body));

/** `FriendIds` is the whole list, joined by commas. */
export const updateBlockUponSS = (body: { FriendIds: string; BlockUponScreenshot: boolean }) =>
  accepted(friendsPost("UserFriend/blockuponss", body));
