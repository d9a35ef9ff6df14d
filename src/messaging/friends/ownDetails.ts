/** Tells the friends, the server and the account's other devices of its permissions, profile and public key. */

import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { callingMedium } from "@/core/corvel/callingMedium";
import { socketService } from "@/transport";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import { APP_VERSION } from "@/wire/version";
import { controlMessage } from "../telling/controlMessage";
import { emitChatPrivacyUpdateSync } from "../telling/ownDevices";
import { type PermissionSource, permissionsIn } from "./changes";
import { friendNumbersInLots } from "./sync";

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
