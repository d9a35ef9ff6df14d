import * as z from "zod/mini";
import { isRecord } from "../json";

// Acknowledgements. The server answers every event that asks for one, once it has dealt with it.

export function isAccepted(reply: unknown): boolean {
  return isRecord(reply) && reply.status === "ok";
}

const putOffShape = z.object({
  data: z.object({
    statusCode: z.enum(["too_many_requests", "inbox_full", "second_step_required"]),
  }),
});

/** The server hasn't said no to the event, only that it can't take it now. */
export function isPutOff(reply: unknown): boolean {
  return putOffShape.safeParse(reply).success;
}

const awaitsOthersShape = z.object({
  data: z.object({ statusCode: z.literal("inbox_full"), isLasting: z.literal(true) }),
});

/** Put off until others have fetched what waits for them, or have joined the group. That may take weeks. */
export function awaitsOthers(reply: unknown): boolean {
  return awaitsOthersShape.safeParse(reply).success;
}

const notAllowedShape = z.object({ data: z.object({ statusCode: z.literal("not_allowed") }) });

/** A definite no. Any other refusal may come of the server's own trouble, and says nothing of rights. */
export function isNotAllowed(reply: unknown): boolean {
  return notAllowedShape.safeParse(reply).success;
}

const unansweredShape = z.object({
  data: z.object({ statusCode: z.literal("not_answered_yet") }),
});

/** Refused because the receiver hasn't answered yet, and takes no more messages until then. */
export function needsAnswerFirst(reply: unknown): boolean {
  return unansweredShape.safeParse(reply).success;
}

const keyChangedShape = z.object({ data: z.object({ statusCode: z.literal("key_changed") }) });

/** The message was sealed for a key that the receiver no longer has. */
export function isKeyChanged(reply: unknown): boolean {
  return keyChangedShape.safeParse(reply).success;
}

const overruledShape = z.object({ data: z.object({ statusCode: z.literal("expired") }) });

/** Another device of the account, or another admin, has chosen since, and the later choice holds. */
export function isOverruled(reply: unknown): boolean {
  return overruledShape.safeParse(reply).success;
}

/** To `chatConfig`: the envelope is stored, and whether the friend was there to get it. */
export const chatConfigReplyShape = z.object({
  status: z.literal("ok"),
  type: z.enum(["other_user_online", "msg_saved"]),
  /** How many more messages the friend takes before he answers. Absent where nothing limits them. */
  leftUntilAnswer: z.optional(z.number()),
});
export type ChatConfigReply = z.output<typeof chatConfigReplyShape>;

/** To `reSyncFriends`. */
export const friendsPageReplyShape = z.object({
  items: z.array(z.unknown()),
  currentPage: z.number(),
  totalPages: z.number(),
  hasNextPage: z.boolean(),
});

/** To `GET_REMEMBERED_MESSGES_COUNT`. */
export const rememberedCountsReplyShape = z.object({
  message: z.array(z.object({ userNumber: z.string(), count: z.number() })),
  /** The owner of one of them has ordered elsewhere that this device erase it. */
  isErasureOrdered: z.optional(z.boolean()),
});

/** To `checkConversationExists`. */
export const conversationExistsReplyShape = z.object({
  status: z.literal("ok"),
  message: z.looseObject({ isExist: z.boolean() }),
});
