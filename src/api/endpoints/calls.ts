/*
 * Fetches, renames and deletes the signed-in account's call records. Reading goes through `reply`,
 * so a refusal comes back as an error reply, while both changes go through `accepted`, which
 * rejects.
 */
import * as z from "zod/mini";
import { ECallType } from "@/wire/enums";
import { listFrom } from "@/wire/json";
import { textOrEmpty } from "@/wire/records/account";
import { accepted, reply } from "../requests/reply";
import { nodejsChangeByGet, nodejsGet, nodejsPost } from "../requests/userForms";

const serverCallRecord = z.object({
  id: z.string(),
  from: z.string(),
  receiver: z.string(),
  callerName: textOrEmpty,
  receiverName: textOrEmpty,
  callerProfileImage: textOrEmpty,
  callContainIDs: z.pipe(z.transform(listFrom), z.array(z.string())),
  isAudioCall: z.boolean(),
  status: z.enum(ECallType),
  /** UTC date text. */
  dateAdded: z.string(),
});

/** The latest fifty. */
export const getCallLogs = () =>
  reply(nodejsGet("getAllCallMetaData/50/1"), z.array(serverCallRecord));

/** Renames a person in the caller's own view of the call records. */
export async function updateFriendName(otherNumber: string, name: string): Promise<void> {
  // The server's answer is dropped: callers learn only that the rename was accepted, or get the
  // rejection.
  await accepted(nodejsPost("callMetaData/updateName", { otherNumber, name }));
}

/**
 * The other party to each call keeps its own records.
 */
export const deleteMyCallLogs = () => accepted(nodejsChangeByGet("deleteAllMyCallRecord"));
