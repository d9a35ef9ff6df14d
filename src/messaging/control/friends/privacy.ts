/** Permissions, profile and public key: sends the account's own, and takes in those of friends. */

import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { askingNow, OutrunError } from "@/core/async/newestWord";
import { corvelService } from "@/core/corvel";
import { callingMedium } from "@/core/corvel/callingMedium";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import { isOn, isRecord, unwrapJson } from "@/wire/json";
import type { FriendRecord } from "@/wire/records/friend";
import { APP_VERSION } from "@/wire/version";
import { generateKey } from "../../friends/store";
import { friendNumbersInLots } from "../../friends/sync";
import { controlMessage } from "../../outbox/control";
import type { PairHandler } from "../../receive/pair/fromFriend";
import { emitChatPrivacyUpdateSync } from "../ownDevices/emit";
import { filledIn, type PermissionSource, permissionsIn } from "./changes";
import { refetch } from "./friendInfo";

/** Carries the permissions, the public key and the app's version to all friends. */
export async function emitUserPrivacyChanged(flags: PermissionSource): Promise<void> {
  const account = requireCurrentUser();
  const { publicKey } = corvelService.get();
  const lots = await friendNumbersInLots(account);
  if (account !== currentUserNumber()) return;
  const content = JSON.stringify({ ...permissionsIn(flags), publicKey, appVersion: APP_VERSION });
  const message = controlMessage({ type: EMsgTypes.userPrivacy, chatId: "", content });
  for (const friends of lots) {
    socketService.emitSocketEvent(EScoketEvents.USER_ACTION_CHANGED, { friends, message });
  }
}

export interface DetailChange {
  profile?: { thumbBase64: string; isProfileRemoved?: boolean } | undefined;
  /** What caused the change, for the server's log. */
  updatedBy?: string;
}

/** Hands the account's profile to the server, which tells the friends, and to its other devices. */
export async function emitUserDetail({ profile, updatedBy }: DetailChange = {}): Promise<void> {
  const me = corvelService.get();
  const record = {
    ...permissionsIn(me),
    appVersion: APP_VERSION,
    publicKey: me.publicKey,
    userName: me.userName,
    imageUrl: me.imageUrl,
    hideDS: me.hideDS,
    hideQuon: me.hideQuon,
    callingMedium: callingMedium(),
  };
  socketService.emitSocketEvent(EScoketEvents.UPDATE_USER_PRIVACY, {
    ...record,
    updatedBy,
    ...(profile && { thumbBase64: profile.thumbBase64 }),
    ...(profile?.isProfileRemoved && { isProfileRemoved: true }),
  });
  await emitChatPrivacyUpdateSync({ ...record, type: "chatPrivacyUpdate" });
}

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
