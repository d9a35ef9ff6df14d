import * as z from "zod/mini";
import { isRecord } from "../json";

// Acknowledgements. The server answers every event that asks for one, once it has dealt with it.

/** The answer to an event that has nothing more to say. */
export type PlainReply =
  { status: "ok" } | { status: "error"; data: { statusCode: string; message: string } };

export function isAccepted(reply: unknown): boolean {
  return isRecord(reply) && reply.status === "ok";
}

/** To `chatConfig`: the envelope is stored, and whether the friend was there to get it. */
export const chatConfigReplyShape = z.object({
  status: z.literal("ok"),
  type: z.enum(["other_user_online", "msg_saved"]),
});
export type ChatConfigReply = z.output<typeof chatConfigReplyShape>;

/** To "checkUserStatus". */
export const userStatusReplyShape = z.object({
  online: z.boolean(),
  lastSeen: z.nullish(z.union([z.string(), z.number()])),
  hideLastSeen: z.boolean(),
});
export type UserStatusReply = z.output<typeof userStatusReplyShape>;

/** To `reSyncFriends`. */
export const friendsPageReplyShape = z.object({
  items: z.array(z.unknown()),
  currentPage: z.number(),
  totalPages: z.number(),
  hasNextPage: z.boolean(),
});
export type FriendsPageReply = z.output<typeof friendsPageReplyShape>;

/** To `GET_REMEMBERED_MESSGES_COUNT`. */
export const rememberedCountsReplyShape = z.object({
  message: z.array(z.object({ userNumber: z.string(), count: z.number() })),
});
export type RememberedCountsReply = z.output<typeof rememberedCountsReplyShape>;

/** To `checkConversationExists`. */
export const conversationExistsReplyShape = z.object({
  status: z.literal("ok"),
  message: z.looseObject({ isExist: z.boolean() }),
});
export type ConversationExistsReply = z.output<typeof conversationExistsReplyShape>;
