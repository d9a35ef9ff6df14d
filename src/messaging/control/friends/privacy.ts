/** Permissions, profile and public key: sends the account's own, and follows those of friends. */

import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { callingMedium } from "@/core/corvel/callingMedium";
import { inBackground } from "@/core/debugLog";
import { socketService } from "@/transport";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import { recordFrom, unwrapJson } from "@/wire/json";
import { APP_VERSION } from "@/wire/version";
import { followFriend } from "../../friends/news";
import { generateKey } from "../../friends/store";
import { friendNumbersInLots } from "../../friends/sync";
import { controlMessage } from "../../outbox/control";
import type { FromFriend, PairHandler } from "../../receive/pair/fromFriend";
import { emitChatPrivacyUpdateSync } from "../ownDevices/emit";
import { type PermissionSource, permissionsIn } from "./changes";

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

async function follow({ message, friend, account, source }: FromFriend): Promise<void> {
  await followFriend(friend.userNumber, account);
  if (account === currentUserNumber()) source.acknowledge(message);
}

/** The look-up isn't waited for: on a line that has just died, everything that the next one brings would wait too. */
export const processUserPrivacyMessage: PairHandler = async (incoming) => {
  const { publicKey } = recordFrom(unwrapJson(incoming.message.content));
  const { secretKey } = await generateKey({ publicKey });
  if (secretKey) incoming.tryKey(secretKey);
  inBackground("Fetching a friend", follow(incoming));
  return "keep";
};
