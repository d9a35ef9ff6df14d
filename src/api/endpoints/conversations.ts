import * as z from "zod/mini";
import { isRecord, listFrom, recordFrom } from "@/wire/json";
import { refusalSchema } from "@/wire/records/account";
import { RefusalError } from "../errors";
import { path } from "../requests/path";
import { accepted, requireShape } from "../requests/reply";
import { nodejsChangeByGet, nodejsGet, nodejsPost } from "../requests/userForms";

const members = z.pipe(z.transform(listFrom), z.array(z.string()));
const byMember = z.transform(recordFrom);

/** Further fields pass as they came: the conversation is stored whole. */
const serverConversation = z.looseObject({
  chatId: z.string(),
  chatContainIDs: members,
  users: byMember,
  isFriends: byMember,
  isDeleted: byMember,
  isSpam: byMember,
});
export type ServerConversation = z.infer<typeof serverConversation>;

/** A call has a `caller`, a group a `groupId`, a one-to-one chat only a `chatId`. */
const pushTarget = z.looseObject({
  caller: z.nullish(z.string()),
  dateAdded: z.nullish(z.union([z.number(), z.string()])),
  chatId: z.nullish(z.string()),
  groupId: z.nullish(z.string()),
  chatContainIDs: z.optional(members),
});
export type PushTarget = z.infer<typeof pushTarget>;

export const getSignleConversations = (chatId: string) =>
  accepted(nodejsGet(path`conversations/getById/${chatId}`), z.array(serverConversation));

export const setFriend = ({ chatId }: { chatId: string }) =>
  accepted(nodejsChangeByGet(path`conversations/setFriend/${chatId}`));

export const updateisDeletedInConversations = (chatId: string) =>
  accepted(nodejsPost(path`conversations/updateDeleteFalse/${chatId}`));

/** Despite its path, this says that the chat is no longer a message request for the caller. */
export const updateSpam = (chatId: string) =>
  accepted(nodejsPost(path`conversations/setSpam/${chatId}`));

export const deleteSingleMessage = (created: string) =>
  accepted(nodejsChangeByGet(path`messages/deleteSingleMessage/${created}`));

/** By which a browser's push service knows this server. */
export const getPushKey = async () =>
  (await accepted(nodejsGet("push/publicKey"), z.string())).data;

/** Names the newest message that waits and is worth a notification; empty when there is none. */
export const getWaitingNews = async () => (await accepted(nodejsGet("push/news"), z.string())).data;

/** The one answer without an envelope: the body is the target itself, unless the server refuses. */
export async function getPushInfo(pushId: string): Promise<PushTarget> {
  const body = await nodejsPost("push/getPushInfo", { pushId });
  if (isRecord(body) && body.status === "error") {
    throw new RefusalError(requireShape(refusalSchema, body.data));
  }
  return requireShape(pushTarget, body);
}
