/** What friends report about themselves while connected. */

import { RefusalError } from "@/api/errors";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure, tolerate, writeLogToFile } from "@/core/debugLog";
import { dbService } from "@/db";
import { createChatID } from "@/wire/chatId";
import { EFriendActionEventType, EUPDATEUSERINFO } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import type { FriendFields } from "@/wire/records/friend";
import { type FriendInfoUpdateEvent, friendInfoUpdateEventShape } from "@/wire/socket/friendInfo";
import { checked } from "@/wire/socket/shapes";
import { filledIn, permissionsIn } from "../../friends/changes";
import { getChangedFriend, getFriendFromServer } from "../../friends/lookup";
import { controlPorts } from "../ports";
import { releaseServerCopy } from "../serverCopy";

const inFriendOrder = createKeyedQueue();
/** Of each sender, the last update for which the server is to be asked. Its answer covers those before. */
const lastToAskFor = new Map<string, FriendInfoUpdateEvent>();

/** The fields to store, or what to do instead. A key is only ever taken from the server. */
function meaningOf({ type, data }: FriendInfoUpdateEvent): FriendFields | "refetch" | "deleted" {
  switch (type) {
    case EUPDATEUSERINFO.PROFILE_IMAGE: {
      const { imageUrl, base64Image, userName, appVersion } = data;
      return filledIn({ imageUrl, thumbBase64: base64Image, userAlias: userName, appVersion });
    }
    case EUPDATEUSERINFO.changeBlockStatus:
      return { isBlockedByFriend: data.blocked };
    case EUPDATEUSERINFO.ACCOUNT_DELETED:
      return "deleted";
    case EUPDATEUSERINFO.FRIEND_UPDATED:
      if (data.chatId) return "refetch";
      if (data.type === EUPDATEUSERINFO.ACCOUNT_DELETED) return "deleted";
      if (data.eventType === EFriendActionEventType.added || data.publicKey) return "refetch";
      return permissionsIn(data);
    default:
      return "refetch";
  }
}

/** A refusal is final, since the sender's account is gone. Any other failure deserves a retry. */
export async function refetch(userNumber: string, account: string): Promise<void> {
  try {
    await getChangedFriend(userNumber, account);
  } catch (error) {
    if (!(error instanceof RefusalError)) throw error;
    logFailure("Fetching a friend", error);
  }
}

async function apply(event: FriendInfoUpdateEvent, account: string): Promise<void> {
  const { from: userNumber } = event;
  const meaning = meaningOf(event);
  if (meaning === "deleted") {
    await controlPorts.clearDeletedAccountData(userNumber);
    return;
  }
  if (meaning === "refetch") {
    if (lastToAskFor.get(userNumber) === event) await refetch(userNumber, account);
  } else if (await dbService.getFriendByNumber(userNumber, account)) {
    const options = { account, refreshSoon: true };
    await dbService.updateFriend({ ...meaning, userNumber }, null, options);
  } else {
    await refetch(userNumber, account);
  }
}

export async function updateFriendUserConfig(payload: unknown): Promise<void> {
  const account = requireCurrentUser();
  const event = checked(friendInfoUpdateEventShape, payload);
  const { from, data } = recordFrom(payload);
  const conversationId = createChatID(account, userNumberFrom(from));
  const release = () =>
    releaseServerCopy({ created: recordFrom(data).created, conversationId }, account);
  if (event?.to !== account || event.from === account) {
    writeLogToFile("Dropped a friend's update");
    return release();
  }
  if (meaningOf(event) === "refetch") lastToAskFor.set(event.from, event);
  await inFriendOrder(event.from, async () => {
    if (account !== currentUserNumber()) return;
    await apply(event, account);
    release();
  });
}

/** Stores somebody whom the phone doesn't know yet, with the agreed secret. Never rejects. */
export async function getFriendFromServerAndGenerateKey(userNumber: string): Promise<void> {
  await tolerate("Fetching a friend", getFriendFromServer(userNumber));
}
