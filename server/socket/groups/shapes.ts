/** What clients say in `GROUP_CONFIG`. The server knows by itself who says it and who is concerned. */
import { z } from "zod";
import { EGroupTypes, WHOCANPOSTINGROUP } from "@/wire/enums";
import { OWN_MESSAGES, WHOLE_GROUP } from "@/wire/socket/groups";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { createdField, messageOf } from "../messages/messages";
import { SENDABLE, SENDABLE_TO_SOME } from "./rights";

/**
 * A number and a string of digits both have to come out as text here, since the pattern is tested
 * on a string. Ten to twenty digits pass, so `123456789`, with nine, is refused.
 */
const groupId = field.textOrNumber(20).pipe(z.string().regex(/^\d{10,20}$/));
/**
 * An empty list passes, and so does one that names an account twice.
 */
const numbers = z.array(field.userNumber).max(1000);
const groupName = field.ownName;
const groupDescription = field.text(1000).trim();
const pushId = optional(field.text());

/** Absent where nobody is to be notified. Its words are the sender's, and never passed on. */
const pushData = z.object({ mentions: optional(numbers), reactedTo: optional(field.userNumber) });

export const creation = z.object({
  type: z.literal(EGroupTypes.CREATE_GROUPV4),
  groupId,
  groupName,
  groupDescription: optional(groupDescription),
  pushId,
  isPublicGroup: optional(field.flag),
  categoryId: optional(field.textOrNumber(50)),
});

/**
 * Push data of the wrong shape is caught and becomes undefined, so it costs the notification but
 * not the message: `notify` in writing.ts returns early without it.
 */
const writing = z.object({
  type: z.literal([
    EGroupTypes.CREATE_MESSAGE,
    EGroupTypes.RESEND_MESSAGE,
    EGroupTypes.SCREEN_SHOT,
  ]),
  groupId,
  pushToken: pushId,
  syncPushToken: optional(field.flag),
  pushData: pushData.optional().catch(undefined),
  message: messageOf(SENDABLE),
});

/**
 * A number in `to` that isn't among the group's participants has no effect, because `writeTo`
 * filters the participants by this list and adds nobody from it.
 */
const writingToSome = z.object({
  type: z.literal(EGroupTypes.SEND_TO_SPECIFIC_USERS),
  groupId,
  to: numbers,
  message: messageOf(SENDABLE_TO_SOME),
});

export const inviting = z.object({
  type: z.literal([EGroupTypes.REQUEST_ADD_USER_V4, EGroupTypes.ON_ACCEPT_INVITE]),
  groupId,
  userNumbers: numbers,
  message: messageOf([EGroupTypes.REQUEST_ADD_USER, EGroupTypes.ON_ACCEPT_INVITE]),
});

const joining = z.object({
  type: z.literal(EGroupTypes.ADD_USERV2),
  groupId,
  // Earlier releases don't say it.
  acceptedAt: optional(z.number().int().positive()),
});

const declining = z.object({
  type: z.literal(EGroupTypes.REJECT_GROUP),
  groupId,
  message: messageOf([EGroupTypes.REJECT_GROUP]),
});

const uninviting = z.object({
  type: z.literal(EGroupTypes.REMOVE_JOIN_REQUEST),
  groupId,
  userNumber: field.userNumber,
  // Earlier releases don't say it.
  chosenAt: optional(z.number().int().positive()),
});

/**
 * `messageId` is one of two words or a list with at least one entry, so an empty list is refused,
 * and a reader has to tell text from array.
 */
const erasure = z.object({
  type: z.literal([EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE, EGroupTypes.GROUP_DELETE_FOR_ME]),
  groupId,
  messageId: z.union([z.literal([WHOLE_GROUP, OWN_MESSAGES]), z.array(createdField).min(1)]),
  message: messageOf([WHOLE_GROUP, OWN_MESSAGES, EGroupTypes.GROUP_DELETE_FOR_ME]),
});

const deletion = z.object({
  type: z.literal(EGroupTypes.DELETE_GROUP),
  groupId,
  message: messageOf([EGroupTypes.DELETE_GROUP]),
});

/**
 * The type parameter keeps `subType` a literal, by which the union below narrows. `shape` is
 * spread last, so a key in it named like a common one would replace that one.
 */
const changeOf = <SubType extends EGroupTypes, Shape extends z.ZodRawShape>(
  subType: SubType,
  shape: Shape,
) =>
  z.object({
    type: z.literal(EGroupTypes.CONFIG_CHANGE),
    subType: z.literal(subType),
    groupId,
    // Earlier releases don't say it.
    chosenAt: optional(z.number().int().positive()),
    ...shape,
  });

/**
 * These options share one `type`, so `subType` has to tell them apart. With `REMOVE_ADMIN`,
 * `admin` takes any value whatever, so its reader must check it.
 */
export const change = z.discriminatedUnion("subType", [
  changeOf(EGroupTypes.GROUP_NAME, { groupName, groupDescription: optional(groupDescription) }),
  changeOf(EGroupTypes.GROUP_DESCRIPTION, { groupDescription: optional(groupDescription) }),
  changeOf(EGroupTypes.GROUP_IMAGE, { groupImage: optional(field.text(2000)) }),
  changeOf(EGroupTypes.WHO_CAN_POST, { whoCanPost: z.enum(WHOCANPOSTINGROUP) }),
  changeOf(EGroupTypes.INVITE_USER_AS_ADMIN, { invitedAdmin: field.userNumber }),
  changeOf(EGroupTypes.REMOVE_ADMIN, {
    userNumber: optional(field.userNumber),
    admin: z.unknown().optional(),
  }),
  changeOf(EGroupTypes.ACCEPT_ADMIN_INVITE, {}),
  changeOf(EGroupTypes.REJECT_ADMIN_INVITE, {}),
]);

/**
 * `type` picks the option. Zod throws if two options claim the same value, so a new shape needs a
 * type of its own or, like `change`, a second key within a nested union.
 */
export const groupConfig = z.discriminatedUnion("type", [
  creation,
  writing,
  writingToSome,
  inviting,
  joining,
  declining,
  uninviting,
  erasure,
  deletion,
  change,
]);
