/** Takes in the permissions, the profile and the public key of a friend. */

import { currentUserNumber } from "@/core/account";
import { askingNow, OutrunError } from "@/core/async/newestWord";
import { dbService } from "@/db";
import { isOn, isRecord, unwrapJson } from "@/wire/json";
import type { FriendRecord } from "@/wire/records/friend";
import type { PairHandler } from "../../arrivals/fromFriend";
import { filledIn, permissionsIn } from "../../friends/changes";
import { generateKey } from "../../friends/store";
import { refetch } from "./friendInfo";

/** Nothing for a key on which no secret can be agreed, so that the working pair stays. */
async function keysFor(friend: FriendRecord, given: unknown) {
  const publicKey = typeof given === "string" && given ? given : friend.publicKey;
  const { secretKey } = await generateKey({ userNumber: friend.userNumber, publicKey });
  return secretKey ? { publicKey, secretKey } : {};
}

export const processUserPrivacyMessage: PairHandler = async (incoming) => {
  const { message, friend, account, isOwnCopy } = incoming;
  const content = unwrapJson(message.content);
  if (isOwnCopy || !isRecord(content)) return "done";

  const asked = askingNow();
  const { appVersion, userName, imageUrl, thumbBase64, hideDS, hideQuon, callingMedium } = content;
  const keys = await keysFor(friend, content.publicKey);
  // The secret was agreed with the private key of whoever is signed in.
  if (account !== currentUserNumber()) return "keep";
  const changes = {
    userNumber: friend.userNumber,
    ...permissionsIn(content),
    ...filledIn({ appVersion, userAlias: userName, imageUrl, thumbBase64 }),
    ...(isOn(content.isProfileRemoved) && { imageUrl: "", thumbBase64: "" }),
    ...keys,
    hideDS,
    hideQuon,
    callingMedium,
  };
  try {
    await dbService.updateFriend(changes, friend, { account, refreshSoon: true, asked });
  } catch (error) {
    // One of the two has changed his key while this one was agreed.
    if (error instanceof OutrunError) await refetch(friend.userNumber, account);
    // The news that his account is deleted may have come meanwhile, and taken his record.
    else if (await dbService.getFriendByNumber(friend.userNumber, account)) throw error;
  }
  return "done";
};
