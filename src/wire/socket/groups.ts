/**
 * All that travels about groups. What a client sends is written as types, since the server checks
 * it with shapes of its own; what the server sends has its shape here.
 */
import * as z from "zod/mini";
import { EGroupTypes, WHOCANPOSTINGROUP } from "../enums";
import { userNumbersFrom } from "../fields";
import { isOn, recordFrom } from "../json";
import { wireMessageShape } from "./chatConfig";
import { idShape, namedMessagesShape, textShape, userNumberShape } from "./shapes";

const numbersShape = z.pipe(z.optional(z.unknown()), z.transform(userNumbersFrom));
const flagShape = z.pipe(z.optional(z.unknown()), z.transform(isOn));
/** A record, or its JSON text. */
const recordShape = z.pipe(z.optional(z.unknown()), z.transform(recordFrom));
const groupId = z.string().check(z.minLength(1));

// Keys

/**
 * A group's key as one member gets it: `key` is the group's private key in Base64, sealed under the
 * secret that the member's own private key shares with `sPublicKey`.
 */
export const groupKeyDataShape = z.object({
  groupId,
  key: z.string(),
  publicKey: z.string(),
  sPublicKey: z.string(),
});
export type GroupKeyData = z.output<typeof groupKeyDataShape>;

// Descriptions

/**
 * A group in the server's words, the same in `INIT`, in an event's `groupInfo`, in the answer to a
 * link and in the `response` of `GET_GROUP_DETAIL_BY_ID`. Lists are JSON text, times milliseconds.
 * Whoever is neither in it nor invited finds himself alone in the lists, and no words but the name.
 */
export interface ServerGroup {
  groupId: string;
  groupName: string;
  groupDescription: string;
  /** Its address; empty without a picture. */
  groupImage: string;
  createdBy: string;
  createdDate: string;
  lastUpdate: string;
  /** How many have joined. */
  memberCount: number;
  admins: string;
  invitedAdmins: string;
  /** Who has joined. */
  groupParticipants: string;
  /** Whom admins have added: the participants, the invited, and who has left without deleting. */
  users: string;
  leftUsers: string;
  /** Who declined an invitation. */
  rejectedUsers: string;
  /** Whose invitation an admin withdrew. */
  removedRequests: string;
  /** Who asks to join. Admins see everybody, and others only themselves. */
  pendingRequests: string;
  /** Whose request an admin refused. Admins see everybody, and others only themselves. */
  rejectedRequests: string;
  whoCanPost: WHOCANPOSTINGROUP;
  isPublicGroup: boolean;
  categoryId: string;
  /** For admins; empty for everybody else. */
  inviteLink: string;
  pushId: string;
  mutedAt: number | null;
  /** Minutes. */
  mutedDuration: number | null;
}

// Messages

/** A message of a group as the server passes it on. `user` is whoever sent it, by his session. */
export const groupMessageShape = z.extend(wireMessageShape, {
  groupId,
  chatId: textShape,
  /** Public groups only: a part of the message's own key. */
  nmk: textShape,
  fileUrl: textShape,
  /** On a reaction: who wrote the message that it belongs to. */
  reactionOnUser: textShape,
  /**
   * On an erasure: true if an admin made it, so that it may concern everybody's messages. Otherwise
   * it concerns the author's own.
   */
  isByAdmin: flagShape,
  /** Of an erasure with a list: whose messages it names, since two people's may have one id. */
  author: textShape,
  /** On an erasure without a list: the time up to which messages are erased. */
  upTo: z.optional(z.number()),
  /** On an erasure for me of the whole group: how far the device that made it had received messages. */
  keptOutUpTo: z.optional(z.number()),
  /** With `keptOutUpTo`: the newest messages that it had. */
  had: z.optional(namedMessagesShape),
});
export type GroupMessage = z.output<typeof groupMessageShape>;

/** One entry of the batch. */
export const groupBatchItemShape = z.extend(groupMessageShape, {
  /**
   * Always holds the receiver. On a copy for the author's other devices, which get this message
   * live too: everybody who has yet to get the message, or to fetch its file.
   */
  remainingDeliveredTo: numbersShape,
});

/** `GET_ALL_GROUP_MESSAGES`: what waited comes in pages, the oldest of each group first, and the last may be empty. */
export const groupBatchShape = z.object({
  status: z.literal("ok"),
  /** Each to be checked with `groupBatchItemShape`, so that a bad one doesn't cost the others. */
  data: z.array(z.unknown()),
  /** Another page follows once this one has arrived. */
  hasMore: flagShape,
});

/** The `content` of a `DELIVERY`. */
export const deliveryReportShape = z.object({
  /** Of the reported messages, all of one author. */
  created: z.array(idShape),
  /** The member who has the messages. */
  userNumber: userNumberShape,
  /** "pendingDownloads": nothing is left for him to fetch. */
  type: z.string(),
  /** The members who hide what has reached them, and so report nothing. Earlier servers don't say. */
  silent: z.optional(z.array(userNumberShape)),
});

/** The `content` of `REQUEST_ADD_USER` and `ON_ACCEPT_INVITE`. That of `KEY_CHANGED` is key data. */
export const groupInvitationShape = z.extend(groupKeyDataShape, {
  from: userNumberShape,
  /** A `ServerGroup`; its `userNumber` is the admin who invites. */
  groupInfo: recordShape,
});
export type GroupInvitation = z.output<typeof groupInvitationShape>;

/** What an erasure names instead of a list of messages. */
export const WHOLE_GROUP = EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE;
export const OWN_MESSAGES = EGroupTypes.GROUP_DELETE_PARTICIPANT_MESSAGES;

const erased = z.union([z.literal([WHOLE_GROUP, OWN_MESSAGES]), z.array(idShape)]);
export type Erased = z.output<typeof erased>;

// Live events

const from = userNumberShape;
const userNumber = userNumberShape;
const message = groupMessageShape;
const withGroupInfo = { groupId, from, groupInfo: recordShape };

const invitationFields = {
  ...groupKeyDataShape.shape,
  from,
  messageId: idShape,
  groupInfo: recordShape,
  message,
};

/**
 * Only these events wait for members who are away, and `message` is what the batch then holds. What
 * the other events say stands in the next `INIT`.
 */
const keptEvents = [
  z.object({
    type: z.literal([EGroupTypes.CREATE_MESSAGE, EGroupTypes.SEND_TO_SPECIFIC_USERS]),
    groupId,
    from,
    pushToken: textShape,
    /** The push token is new, and to be stored. */
    syncPushToken: flagShape,
    message,
  }),
  z.object({ type: z.literal(EGroupTypes.SCREEN_SHOT), groupId, from, message }),
  z.object({
    /** An erasure for me comes from another device of the same account, and goes to nobody else. */
    type: z.literal([EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE, EGroupTypes.GROUP_DELETE_FOR_ME]),
    groupId,
    from,
    messageId: erased,
    message,
  }),
  z.object({ type: z.literal(EGroupTypes.DELETE_GROUP), groupId, from, message }),
  z.object({ type: z.literal(EGroupTypes.REJECT_GROUP), groupId, from, userNumber, message }),
  z.object({ type: z.literal(EGroupTypes.REQUEST_ADD_USER), ...invitationFields }),
  z.object({ type: z.literal(EGroupTypes.ON_ACCEPT_INVITE), ...invitationFields }),
  z.object({
    type: z.literal(EGroupTypes.KEY_CHANGED),
    ...groupKeyDataShape.shape,
    created: idShape,
    message,
  }),
  z.object({
    type: z.literal(EGroupTypes.DELIVERY),
    groupId,
    chatId: textShape,
    conversationId: textShape,
    /** The report's own, by which it is acknowledged. */
    created: idShape,
    user: userNumberShape,
    /** A `DeliveryReport`. */
    content: recordShape,
    message,
  }),
] as const;

const passingEvents = [
  /** Whom an admin has invited. */
  z.object({
    type: z.literal(EGroupTypes.REQUEST_ADD_USER_V4),
    groupId,
    from,
    userNumbers: z.array(userNumberShape),
  }),
  z.object({ type: z.literal(EGroupTypes.REMOVE_JOIN_REQUEST), groupId, from, userNumber }),
  z.object({ type: z.literal(EGroupTypes.REQUEST_TO_JOIN_GROUP), ...withGroupInfo }),
  /** An account that isn't among the group's `users` has nothing more to do with it. */
  z.object({ type: z.literal(EGroupTypes.CANCEL_PENDING_INVITE), ...withGroupInfo }),
] as const;

const change = { type: z.literal(EGroupTypes.CONFIG_CHANGE), groupId, from };

const changes = z.discriminatedUnion("subType", [
  z.object({
    ...change,
    subType: z.literal(EGroupTypes.GROUP_PARTICIPANT),
    groupParticipant: numbersShape,
    newUsers: z.optional(z.array(z.object({ userNumber }))),
  }),
  z.object({
    ...change,
    subType: z.literal(EGroupTypes.GROUP_NAME),
    groupName: textShape,
    /** As it stands, which earlier releases rely on. */
    groupDescription: z.optional(z.string()),
  }),
  z.object({
    ...change,
    subType: z.literal(EGroupTypes.GROUP_DESCRIPTION),
    groupDescription: textShape,
  }),
  z.object({ ...change, subType: z.literal(EGroupTypes.GROUP_IMAGE), groupImage: textShape }),
  z.object({
    ...change,
    subType: z.literal(EGroupTypes.WHO_CAN_POST),
    whoCanPost: z.enum(WHOCANPOSTINGROUP),
  }),
  /** The admins that are left. */
  z.object({ ...change, subType: z.literal(EGroupTypes.REMOVE_ADMIN), admin: numbersShape }),
  z.object({ ...change, subType: z.literal(EGroupTypes.ADD_USER_AS_ADMIN), admins: numbersShape }),
  z.object({
    ...change,
    subType: z.literal(EGroupTypes.INVITE_USER_AS_ADMIN),
    invitedAdmin: userNumberShape,
  }),
  z.object({
    ...change,
    subType: z.literal([EGroupTypes.ACCEPT_ADMIN_INVITE, EGroupTypes.REJECT_ADMIN_INVITE]),
    userNumber,
  }),
]);

/** `GROUP_CONFIG` as the server sends it. A type that isn't here does nothing. */
export const groupEventShape = z.discriminatedUnion("type", [
  ...keptEvents,
  ...passingEvents,
  changes,
]);
export type GroupEvent = z.output<typeof groupEventShape>;
export type GroupEventOf<Type extends GroupEvent["type"]> = Extract<GroupEvent, { type: Type }>;

// What a client sends

type Message = { type: string; created: string; [field: string]: unknown };

/**
 * What the server reads of a client's `GROUP_CONFIG`. Who sends it and who is in the group it knows
 * by itself. Each is answered with `status` once it is stored, and none does harm when repeated.
 */
export type GroupConfigRequest = { groupId: string } & (
  | {
      type: typeof EGroupTypes.CREATE_GROUPV4;
      groupName: string;
      groupDescription?: string;
      pushId?: string;
      isPublicGroup?: boolean;
      categoryId?: string;
    }
  /** The own number stands for the own other devices. The server wraps the key itself. */
  | {
      type: typeof EGroupTypes.REQUEST_ADD_USER_V4 | typeof EGroupTypes.ON_ACCEPT_INVITE;
      userNumbers: string[];
      message: Message;
    }
  | {
      type: typeof EGroupTypes.CREATE_MESSAGE | typeof EGroupTypes.RESEND_MESSAGE;
      message: Message;
      pushToken?: string;
      syncPushToken?: boolean;
    }
  | { type: typeof EGroupTypes.SEND_TO_SPECIFIC_USERS; to: string[]; message: Message }
  | { type: typeof EGroupTypes.SCREEN_SHOT | typeof EGroupTypes.DELETE_GROUP; message: Message }
  /** `acceptedAt` is sent along, since the request may have waited for a line. */
  | { type: typeof EGroupTypes.ADD_USERV2; acceptedAt: number }
  | { type: typeof EGroupTypes.REJECT_GROUP; message: Message }
  /** Takes back no invitation that is newer than `chosenAt`. */
  | { type: typeof EGroupTypes.REMOVE_JOIN_REQUEST; userNumber: string; chosenAt: number }
  | {
      type: typeof EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE | typeof EGroupTypes.GROUP_DELETE_FOR_ME;
      messageId: Erased;
      /** Its `created` is the stamp up to which an erasure without a list goes. */
      message: Message;
    }
  /** Of two admins' choices the later one holds, whichever arrives last: a request may have waited for a line. */
  | ({ type: typeof EGroupTypes.CONFIG_CHANGE; chosenAt?: number } & (
      | {
          subType: typeof EGroupTypes.GROUP_NAME;
          groupName: string;
          /** Only earlier releases send it along. */
          groupDescription?: string;
        }
      | { subType: typeof EGroupTypes.GROUP_DESCRIPTION; groupDescription: string }
      | { subType: typeof EGroupTypes.GROUP_IMAGE; groupImage: string }
      | { subType: typeof EGroupTypes.WHO_CAN_POST; whoCanPost: WHOCANPOSTINGROUP }
      | { subType: typeof EGroupTypes.INVITE_USER_AS_ADMIN; invitedAdmin: string }
      /** Who loses the right. Without `userNumber`, everybody who isn't in the list `admin`. */
      | { subType: typeof EGroupTypes.REMOVE_ADMIN; userNumber?: string; admin?: string }
      | {
          subType: typeof EGroupTypes.ACCEPT_ADMIN_INVITE | typeof EGroupTypes.REJECT_ADMIN_INVITE;
        }
    ))
);

/** To `GROUP_CONFIG` with `CREATE_GROUPV4`. A refusal "group_exists" asks for another id. */
export const createGroupReplyShape = z.object({
  status: z.literal("ok"),
  data: groupKeyDataShape,
});

/** To `GROUP_KEY_CHANGE_BY_ID`. */
export const groupKeyReplyShape = createGroupReplyShape;

/** To `GET_GROUP_DETAIL_BY_ID`: a `ServerGroup`. */
export const groupDetailReplyShape = z.object({
  status: z.literal("ok"),
  response: z.record(z.string(), z.unknown()),
});

/** The reply to `getGrouplink`: the new link. The old one no longer works. */
export const groupLinkReplyShape = z.object({ status: z.literal("ok"), data: z.string() });

/**
 * `GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID`: this device is done with these messages, 500 at most. The
 * server at once tells the authors of those without a file to fetch.
 */
export interface GroupAcknowledgement {
  userNumber: string;
  messages: {
    /** The message's `created`. */
    messageId: string;
    chatId: string;
    /** The message's `user`. */
    sender: string;
  }[];
}
