/** What friends report about themselves while connected. */

import { requireCurrentUser } from "@/core/account";
import { tolerate, writeLogToFile } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { createChatID } from "@/wire/chatId";
import { EUPDATEUSERINFO } from "@/wire/enums";
import { numberFrom, textFrom, userNumberFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { type FriendInfoUpdateEvent, friendInfoUpdateEventShape } from "@/wire/socket/friendInfo";
import { checked } from "@/wire/socket/shapes";
import { releaseOnceDone } from "../../arrivals/finishing";
import { isKeptFrom } from "../../friends/kept";
import { getFriendFromServer } from "../../friends/lookup";
import { followFriend } from "../../friends/news";
import { controlPorts } from "../ports";
import { releaseServerCopy } from "../serverCopy";

/**
 * The mark may stand on the event itself or inside its `data`; either is enough.
 */
const isFarewell = ({ type, data }: FriendInfoUpdateEvent) =>
  [type, data.type].includes(EUPDATEUSERINFO.ACCOUNT_DELETED);

/**
 * Takes from an ordinary update only who sent it and when, and leaves the rest to `followFriend`.
 * A farewell goes its own way and has the sender's data cleared.
 */
export async function updateFriendUserConfig(payload: unknown): Promise<void> {
  const account = requireCurrentUser();
  const event = checked(friendInfoUpdateEventShape, payload);
  // Read from the raw payload, so that an event that doesn't fit the shape can still be released
  // below.
  const { from, data } = recordFrom(payload);
  const conversationId = createChatID(account, userNumberFrom(from));
  const created = textFrom(recordFrom(data).created);
  const release = () => releaseServerCopy({ created, conversationId }, account);
  const isMeant = event?.to === account && event.from !== account;
  if (isMeant && !isFarewell(event)) {
    // The release is handed over, not called here, so that the server keeps its copy if following
    // the friend fails.
    const copy = { account, chatId: conversationId, created, release };
    return releaseOnceDone(copy, () => followFriend(event.from, account));
  }
  // A farewell without a usable `created` counts as sent now.
  const moment = numberFrom(created) || getAccurateTime();
  if (isMeant && !(await isKeptFrom(event.from, account, moment))) {
    await controlPorts.clearDeletedAccountData(event.from);
  } else writeLogToFile("Dropped a friend's update");
  // Dropped updates are released as well. If clearing the data rejects, this line isn't reached
  // and the copy stays.
  release();
}

/** Stores somebody whom the phone doesn't know yet, with the agreed secret. Never rejects. */
export async function getFriendFromServerAndGenerateKey(
  userNumber: string,
  account = requireCurrentUser(),
): Promise<void> {
  await tolerate("Fetching a friend", getFriendFromServer(userNumber, account));
}
