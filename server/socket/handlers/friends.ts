import { z } from "zod";
import { createChatID, partnerInChat } from "@/wire/chatId";
import {
  EFriendActionEventType,
  EMsgTypes,
  EScoketEvents,
  EUPDATEUSERINFO,
  EUserActionEventType,
} from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { isUserNumber, padNumber } from "@/wire/numbers";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { refuse } from "../../refusal";
import { pictureUrlOf } from "../../views/files";
import type { Connection } from "../connections";
import { eraseEverything } from "../erasure";
import { acquaintancesAmong, areAcquainted, circleOf, friendRecords } from "../friendLists";
import { sendMissingFriends } from "../greeting";
import type { Hub } from "../hub";
import {
  controlMessage,
  createdField,
  envelopeOf,
  messageOf,
  repeatOnOwnDevices,
  unread,
  vouched,
  vouchedPrivacy,
} from "../messages";
import { type Router, WHILE_LEAVING } from "../router";

const FRIENDS_PER_PAGE = 100;

/** One entry that is no number doesn't cost the other friends their news. */
const friendNumbers = z
  .union([z.string().transform((joined) => joined.split(",")), z.array(field.textOrNumber())])
  .transform((numbers) => numbers.map(padNumber).filter(isUserNumber));

const thumbnail = z.string().max(200_000);

const friendInfo = z.object({
  type: z.enum(EUPDATEUSERINFO),
  to: field.userNumber,
  data: z
    .object({ created: optional(createdField) })
    .catchall(unread)
    .default({}),
});

/** Key and picture are set over HTTP: what a queued event says of them may be out of date. */
const privacyRecord = z.object({
  allowMessages: optional(field.permission),
  allowCalls: optional(field.permission),
  allowVideoCalls: optional(field.permission),
  allowGroupsInvitation: optional(field.permission),
  allowVoiceNotes: optional(field.permission),
  appVersion: optional(field.text()),
  userName: optional(field.personName),
  hideDS: optional(field.flag),
  hideQuon: optional(field.flag),
  callingMedium: optional(field.text()),
  thumbBase64: thumbnail.nullish().transform((text) => text ?? undefined),
  isProfileRemoved: optional(field.flag),
  updatedBy: optional(field.text()),
});

function sendFriendInfo(hub: Hub, from: string, info: z.infer<typeof friendInfo>): void {
  const { store, post } = hub;
  const { type, to, data } = info;
  if (!areAcquainted(store, from, to)) return;
  const isFarewell = [type, data.type].includes(EUPDATEUSERINFO.ACCOUNT_DELETED);
  // A farewell makes the other phone erase the chat: past a block it must be true.
  const passesBlocks = isFarewell
    ? store.accounts.findOpen(from) === null
    : type === EUPDATEUSERINFO.changeBlockStatus;
  if (!passesBlocks && store.contacts.isBlockedEitherWay(from, to)) return;

  // Phones fetch this address, so it is never the sender's word.
  const picture = data.imageUrl ? { imageUrl: pictureUrlOf(hub, from) } : {};
  // Without a name the app could never say that it has it.
  const created = data.created ?? hub.nextCreated();
  post.notify(
    { account: to },
    {
      event: EScoketEvents.UPDATE_USER_REAL_TIMEINFO,
      payload: { type, from, to, data: { ...data, ...picture, created } },
      sender: from,
      conversationId: createChatID(from, to),
      created,
      topic: type,
    },
  );
}

function sharePrivacy(hub: Hub, record: z.infer<typeof privacyRecord>, caller: Connection): void {
  const { store, post } = hub;
  const { account } = caller;
  const { isProfileRemoved, updatedBy, ...settings } = record;
  store.accounts.update(account, settings);
  const message = controlMessage(hub, EMsgTypes.userPrivacy, vouchedPrivacy(hub, account, record));
  for (const friend of circleOf(store, account)) {
    if (store.contacts.isBlockedEitherWay(account, friend)) continue;
    post.deliver({ account: friend }, envelopeOf(account, friend, message));
  }
  repeatOnOwnDevices(hub, caller, { type: "userPrivacy", message });
}

function announcementHandlers(router: Router, hub: Hub): void {
  const { store, post } = hub;

  router.on(
    EScoketEvents.FRIEND_ACTION_CHANGED,
    messageOf([EMsgTypes.friendAction]),
    (message, caller) => {
      const { account } = caller;
      const to = partnerInChat(message.conversationId ?? "", account) ?? refuse("not_allowed");
      if (!areAcquainted(store, account, to)) return;
      const envelope = envelopeOf(account, to, message);
      const update = { type: "friendAction", message: envelope.message };
      repeatOnOwnDevices(hub, caller, update);

      const { eventType } = recordFrom(message.content);
      const isAboutBlock =
        eventType === EFriendActionEventType.block || eventType === EFriendActionEventType.unblock;
      if (isAboutBlock || !store.contacts.between(to, account).isBlocked) {
        post.deliver({ account: to }, envelope);
      }
    },
    WHILE_LEAVING,
  );

  router.on(
    EScoketEvents.UPDATE_USER_REAL_TIMEINFO,
    friendInfo,
    (info, { account }) => sendFriendInfo(hub, account, info),
    WHILE_LEAVING,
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
    ({ friends, message }, { account }) => {
      const isPrivacy = message.type === EMsgTypes.userPrivacy;
      for (const to of acquaintancesAmong(store, account, friends)) {
        // No phone reads a user action, so it goes on as the event that says the same.
        if (!isPrivacy) sendFriendInfo(hub, account, { to, ...newsIn(message.content) });
        else if (!store.contacts.isBlockedEitherWay(account, to)) {
          post.deliver({ account: to }, envelopeOf(account, to, vouched(hub, account, message)));
        }
      }
    },
    WHILE_LEAVING,
  );

  router.on(
    EScoketEvents.REVERSE_PIN_TRIGGERED,
    z.object({ friends: friendNumbers, message: messageOf([EMsgTypes.reversePinTriggered]) }),
    (input, caller) => eraseEverything(hub, caller, input),
    WHILE_LEAVING,
  );
}

function newsIn(userAction: unknown): Omit<z.infer<typeof friendInfo>, "to"> {
  const { eventType, userName, imageUrl, thumbBase64 } = recordFrom(userAction);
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
  for (const event of ["fetchFriendsFromSql", "updateFriendsForce"]) {
    router.on(event, z.unknown(), () => undefined);
  }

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
