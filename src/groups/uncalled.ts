/** Nothing in the app calls these. They are part of what this room offers. */

import { requireCurrentUser } from "@/core/account";
import { logFailure, tolerate } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { CipherError, socketService } from "@/transport";
import { EGroupEvents, EGroupTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { fetchGroupKey, getGroupKey } from "./keys/groupKeys";
import { emitRemoveMessage } from "./receive/acknowledge";
import { eraseWrittenBy } from "./receive/erasures";
import { createGroupKeys } from "./receive/recordKeys";
import { storeBanners } from "./record/banners";
import { systemMessage } from "./send/system";

/** The same for a caller who has no stamp. Unless it is silent, the chat says whose messages went. */
export async function deleteParticipantMessagesFromGroup(
  member: string,
  groupId: string,
  isSilent = false,
): Promise<void> {
  const account = requireCurrentUser();
  const count = await eraseWrittenBy(member, groupId, { upTo: getAccurateTime(), account });
  if (isSilent || count === 0) return;
  const type = EGroupTypes.ERASED_GROUP_CONVERSATION;
  await storeBanners([{ type, chatId: groupId, user: member, receiver: account }], account);
}

/** Fetches the key of a group that has none yet. */
export async function checkAndRestoreSharedKey(groupId?: string): Promise<null> {
  const account = requireCurrentUser();
  if (groupId && !(await getGroupKey(groupId, account))) await fetchGroupKey(groupId, account);
  return null;
}

export interface KeyChangeMessage {
  groupId: string;
  user: string;
  created?: string;
  time?: string;
  /** `OldKeyData`, or its JSON text. */
  content: unknown;
}

/**
 * A change for a group that isn't here does nothing. A key that doesn't open still gets its line in
 * the chat.
 */
export async function groupKeyChangeOffline(change: KeyChangeMessage): Promise<void> {
  const group = await dbService.getConversationsbyId(change.groupId);
  const { key, publicKey, spublickey } = recordFrom(change.content);
  if (!group || !key) return;
  const data = {
    key: textFrom(key),
    publicKey: textFrom(publicKey),
    spublickey: textFrom(spublickey),
  };
  try {
    await createGroupKeys(data, group);
  } catch (error) {
    // The chat tells of a key that doesn't open all the same, but not of one that can't be stored.
    if (!(error instanceof CipherError)) return logFailure("Storing a group's key", error);
  }
  const { content, ...banner } = change;
  const isTold = await tolerate("Telling of a group's key", addKeyChangeMessage(banner), false);
  const { created, groupId: conversationId, user } = change;
  if (isTold && created) emitRemoveMessage({ created, conversationId, user });
}

/** Says that somebody's key has changed. */
export async function addKeyChangeMessage(change: {
  groupId: string;
  user: string;
  created?: string;
  time?: string;
}): Promise<true> {
  const { groupId: chatId, ...rest } = change;
  const banner = { ...rest, chatId, type: EGroupTypes.KEY_CHANGED, receiver: "" };
  await storeBanners([banner], requireCurrentUser());
  return true;
}

/** Tells the members something about their group, without a row of its own here. */
export function createUserUpdateMessage(type: EGroupTypes, content: string, groupId: string): void {
  socketService.emitSocketEvent(EGroupEvents.GROUP_CONFIG, {
    type: EGroupTypes.CREATE_MESSAGE,
    groupId,
    message: systemMessage(groupId, type, content),
  });
}
