import { z } from "zod";
import { createChatID } from "@/wire/chatId";
import {
  EFriendActionEventType,
  EMsgTypes,
  EScoketEvents,
  EUPDATEUSERINFO,
  EUserActionEventType,
} from "@/wire/enums";
import { isUserNumber, padNumber } from "@/wire/numbers";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { recordIn } from "../../input";
import { refuse } from "../../refusal";
import type { Asker } from "../../security/lookups";
import type { Steps } from "../../steps";
import { inStretches } from "../../steps";
import { pictureUrlFor, showsPicture } from "../../views/referral";
import { circleOf, FRIENDS_PER_PAGE, friendRecords } from "../connecting/friendLists";
import { sendFormerFriends, sendMissingFriends } from "../connecting/greeting";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import { type Router, WHILE_LEAVING } from "../line/router";
import { partnerIn } from "../messages/chats";
import { eraseEverything } from "../messages/erasure";
import {
  controlMessage,
  createdField,
  type Draft,
  envelopeOf,
  messageOf,
  plainProfile,
  repeatOnOwnDevices,
  unread,
  vouched,
  vouchedPrivacy,
} from "../messages/messages";
import { reach, type Sender } from "../post/gate";
import { mayFollow } from "../post/pace";
import { hasSpace, isFromStranger, shareFor } from "../post/space";

/** One entry that is no number doesn't cost the other friends their news. */
const friendNumbers = z
  .union([
    field.text(100_000).transform((joined) => joined.split(",")),
    z.array(field.textOrNumber()),
  ])
  .transform((numbers) => [...new Set(numbers.map(padNumber).filter(isUserNumber))]);

const friendInfo = z.object({
  type: z.enum(EUPDATEUSERINFO),
  to: field.userNumber,
  data: z
    .object({ created: optional(createdField) })
    .catchall(unread)
    .default({}),
});

/** What the phone alone knows. The settings beside it are the server's to tell. */
const privacyRecord = z.object({
  appVersion: optional(field.text()),
  callingMedium: optional(field.text()),
  thumbBase64: field.thumbnail.nullish().transform((text) => text ?? undefined),
});

type FriendInfo = z.infer<typeof friendInfo>;
type News = Omit<FriendInfo, "to">;

const saysGoodbye = ({ type, data }: News): boolean =>
  [type, data.type].includes(EUPDATEUSERINFO.ACCOUNT_DELETED);

interface Parting {
  approach: "parting" | "farewell";
  words: object;
}

/**
 * The server's own wording of a block, which passes a block, and of a farewell, so both must be true. Upon a
 * farewell the friend's phone forgets the sender, and all that he wrote to any of its accounts.
 */
function partingIn({ store }: Hub, from: string, info: FriendInfo): Parting | null {
  const { changeBlockStatus, ACCOUNT_DELETED } = EUPDATEUSERINFO;
  const { type, to } = info;
  if (type === changeBlockStatus) {
    const blocked = store.contacts.between(from, to).isBlocked;
    return { approach: "parting", words: { blocked } };
  }
  if (!saysGoodbye(info)) return null;
  if (store.accounts.findOpen(from)) refuse("not_allowed");
  return { approach: "farewell", words: { type: ACCOUNT_DELETED } };
}

const friendNotice = (
  from: string,
  to: string,
  type: EUPDATEUSERINFO,
  data: { created: string; type?: string },
) => ({
  event: EScoketEvents.UPDATE_USER_REAL_TIMEINFO,
  payload: { type, from, to, data },
  sender: from,
  conversationId: createChatID(from, to),
  created: data.created,
  topic: type,
});

/** In the name of an account that is closed. A repeat with the same `created` takes the place of the first. */
export function sayFarewell(hub: Hub, from: Asker, to: string, created: string): void {
  const friend = reach(hub.store, from, to, "farewell");
  const type = EUPDATEUSERINFO.ACCOUNT_DELETED;
  const notice = friendNotice(from.account, to, type, { type, created });
  if (friend) hub.post.notify(friend, { ...notice, isErasure: true });
}

/** `whenFull`: news for many skips the one who has no space. His phone fetches it when he writes. */
function sendFriendInfo(hub: Hub, caller: Asker, info: FriendInfo, whenFull?: "skip"): void {
  const { type, to } = info;
  const from = caller.account;
  if (!mayFollow(hub, caller, to, info)) {
    if (whenFull === "skip") return;
    refuse("inbox_full");
  }
  const parting = partingIn(hub, from, info);
  const friend = reach(hub.store, caller, to, parting?.approach ?? "profile");
  const mostOfSpace = shareFor(EMsgTypes.userPrivacy);
  if (!friend || (whenFull === "skip" && !hasSpace(hub, friend, mostOfSpace))) return;

  const { publicKey, profile } = hub.store.accounts.get(from);
  // Never the sender's word: phones fetch the address, and show the name.
  const known = {
    ...(Boolean(info.data.imageUrl) && { imageUrl: pictureUrlFor(hub, from, to) }),
    ...(!showsPicture(hub.store, from, to) && { base64Image: undefined }),
    ...(Boolean(info.data.userName) && { userName: profile.userName }),
  };
  // Without this name the app could never acknowledge the notice.
  const created = info.data.created ?? hub.nextCreated();
  // Upon the key, a phone that doesn't know the sender asks the server for the rest.
  const given = isFromStranger(friend) ? { publicKey } : info.data;
  const data = { ...(parting?.words ?? { ...given, ...known }), created };
  hub.post.notify(friend, friendNotice(from, to, type, data));
}

/** Sends the news to those among `numbers` who take the caller's profile, and have space for it. */
function tellReaders(
  hub: Hub,
  caller: Sender,
  numbers: string[],
  message: Draft & { content?: unknown },
): Steps {
  const { account } = caller;
  const profile = vouchedPrivacy(hub, account, message.content, false);
  const withoutPicture = { ...message, content: JSON.stringify(profile) };
  return inStretches(numbers, (number) => {
    const friend = reach(hub.store, caller, number, "profile");
    if (!friend || !hasSpace(hub, friend, shareFor(message.type))) return;
    if (!mayFollow(hub, caller, number, message)) return;
    const known = showsPicture(hub.store, account, number) ? message : withoutPicture;
    const shown = isFromStranger(friend) ? plainProfile(hub, account, number, message) : known;
    hub.post.deliver(friend, envelopeOf(account, number, shown));
  });
}

/** The owner of a link hears of the contact even if the phone that followed it was closed at once. */
export const tellOfContact = (hub: Hub, caller: Asker, to: string) =>
  sendFriendInfo(hub, caller, { type: EUPDATEUSERINFO.FRIEND_UPDATED, to, data: {} }, "skip");

/** Tells friends of a new key in place of a phone that can't do so yet. */
export function* shareKey(hub: Hub, sender: Sender): Steps {
  const { account } = sender;
  const message = controlMessage(hub, EMsgTypes.userPrivacy, vouchedPrivacy(hub, account, {}));
  const circle = yield* circleOf(hub.store, account);
  yield* tellReaders(hub, sender, circle, message);
}

function* sharePrivacy(hub: Hub, record: z.infer<typeof privacyRecord>, caller: Connection): Steps {
  const { store } = hub;
  const { account } = caller;
  const news = vouchedPrivacy(hub, account, record);
  const { thumbBase64, ...phone } = record;
  // Friends ask for it upon this news. Removing the picture takes the small one along.
  store.accounts.update(account, {
    ...phone,
    ...(news.imageUrl && thumbBase64 && { thumbBase64 }),
  });
  const message = controlMessage(hub, EMsgTypes.userPrivacy, news);
  repeatOnOwnDevices(hub, caller, { type: "userPrivacy", message });
  const circle = yield* circleOf(store, account);
  yield* tellReaders(hub, caller, circle, message);
}

function announcementHandlers(router: Router, hub: Hub): void {
  const { store, post } = hub;

  router.on(
    EScoketEvents.FRIEND_ACTION_CHANGED,
    messageOf([EMsgTypes.friendAction]),
    (message, caller) => {
      const { account } = caller;
      const action = recordIn(message.content);
      const to = partnerIn(message.conversationId ?? "", account);
      if (!mayFollow(hub, caller, to, message)) refuse("inbox_full");
      const envelope = envelopeOf(account, to, message);
      const update = { type: "friendAction", message: envelope.message };
      repeatOnOwnDevices(hub, caller, update);

      const { eventType } = action;
      const isAboutBlock =
        eventType === EFriendActionEventType.block || eventType === EFriendActionEventType.unblock;
      const friend = reach(store, caller, to, isAboutBlock ? "parting" : "friendship");
      if (!friend) return;
      // The name that he has just been given is for the account's own devices.
      const told = { ...message, content: JSON.stringify({ ...action, whatsMyName: "" }) };
      post.deliver(friend, envelopeOf(account, to, told));
    },
  );

  router.on(
    EScoketEvents.UPDATE_USER_REAL_TIMEINFO,
    friendInfo,
    (info, caller) => sendFriendInfo(hub, caller, info),
    { ...WHILE_LEAVING, isFarewell: saysGoodbye },
  );

  router.on(EScoketEvents.UPDATE_USER_PRIVACY, privacyRecord, (record, caller) =>
    sharePrivacy(hub, record, caller),
  );

  router.on(
    EScoketEvents.USER_ACTION_CHANGED,
    z.object({
      friends: friendNumbers,
      message: messageOf([EMsgTypes.userPrivacy, EMsgTypes.userAction]),
    }),
    ({ friends: named, message }, caller) => {
      const friends = hub.lookups.acquaintedAmong(caller.account, named);
      if (message.type === EMsgTypes.userAction) {
        // No phone reads a user action, so it goes on as the event that says the same.
        const news = newsIn(message.content);
        return inStretches(friends, (to) => sendFriendInfo(hub, caller, { to, ...news }, "skip"));
      }
      return tellReaders(hub, caller, friends, vouched(hub, caller.account, message));
    },
    {
      ...WHILE_LEAVING,
      isFarewell: ({ message: { type, content } }) =>
        type === EMsgTypes.userAction && saysGoodbye(newsIn(content)),
    },
  );

  router.on(
    EScoketEvents.REVERSE_PIN_TRIGGERED,
    z.object({ message: messageOf([EMsgTypes.reversePinTriggered]) }),
    ({ message }, caller) => eraseEverything(hub, caller, message),
    WHILE_LEAVING,
  );
}

function newsIn(userAction: unknown): News {
  const { eventType, userName, imageUrl, thumbBase64 } = recordIn(userAction);
  const { ACCOUNT_DELETED, PROFILE_IMAGE } = EUPDATEUSERINFO;
  return eventType === EUserActionEventType.ACCOUNT_DELETED
    ? { type: ACCOUNT_DELETED, data: { type: ACCOUNT_DELETED } }
    : { type: PROFILE_IMAGE, data: { userName, imageUrl, base64Image: thumbBase64 } };
}

function listHandlers(router: Router, hub: Hub): void {
  router.on(EScoketEvents.UPDATE_FRIENDS, z.object({ friends: friendNumbers }), (input, caller) =>
    sendMissingFriends(hub, caller, input.friends),
  );

  // A device's list proves no friendship, and the pages below don't depend on it.
  router.on("fetchFriendsFromSql", z.unknown(), () => undefined);
  router.on("updateFriendsForce", friendNumbers.catch([]), (known, caller) =>
    sendFormerFriends(hub, caller, known),
  );

  router.on(
    EScoketEvents.reSyncFriends,
    z.object({ pageNumber: field.count.min(1) }),
    ({ pageNumber }, { account }) => {
      const contacts = hub.store.contacts.keptBy(account);
      const page = contacts.slice(
        (pageNumber - 1) * FRIENDS_PER_PAGE,
        pageNumber * FRIENDS_PER_PAGE,
      );
      const totalPages = Math.max(1, Math.ceil(contacts.length / FRIENDS_PER_PAGE));
      const items = friendRecords(hub, account, page);
      return { items, currentPage: pageNumber, totalPages, hasNextPage: pageNumber < totalPages };
    },
    { refusesInWords: true },
  );
}

export function friendHandlers(router: Router, hub: Hub): void {
  announcementHandlers(router, hub);
  listHandlers(router, hub);
}
