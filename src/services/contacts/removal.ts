/** Nothing is erased here, and nobody is told, before the server has agreed. */
import { apiService } from "@/api";
import { isNobody } from "@/api/errors";
import { alertFailure } from "@/api/tellFailure";
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { DeadlineError } from "@/core/async/deadline";
import { type TextKey, translateText } from "@/core/texts";
import { getFriendInPreferences } from "@/db/profiles/preferenceCopy";
import { deleteChatForEveryOne } from "@/messaging/control/chats/erasing";
import { changeContact, type FriendUpdate } from "@/messaging/control/friends/actions";
import { justBlockUser } from "@/messaging/control/friends/blocking";
import { assertSignedIn } from "@/messaging/friends/store";
import { MessageRefusedError } from "@/messaging/outbox/handOver";
import { createChatID } from "@/wire/chatId";
import { EFriendActionEventType } from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { deleteCallLogsOnTerminate } from "../callLogs/logs";
import { storeContact } from "./saveContact";

export interface RemovalOptions {
  /** Keeps the chat and the calls. Without it the person is blocked and both are erased. */
  isDelete?: boolean;
  skipConfirm?: boolean;
  /** The question was answered with yes, and the work begins. */
  onLoading?: () => void;
}

/** "error" when the person said no, or has been shown why it failed. */
export type RemovalOutcome = { status: "ok"; data: FriendProfile } | { status: "error" };

export const asStranger = (userNumber: string) => ({
  userNumber,
  userName: formatNumber(userNumber),
  isInMyContacts: false,
});

/** With the chat's id, the other phone asks the server again. */
export function removalOf(userNumber: string, account: string, isTerminate?: true): FriendUpdate {
  const data = { chatId: createChatID(account, userNumber) };
  return { action: EFriendActionEventType.removed, data, isTerminate };
}

/** What cutting somebody off does. Who has blocked this account keeps the chat. */
export const cutOffWarning = (userNumber: string): TextKey =>
  getFriendInPreferences(userNumber)?.isBlockedByFriend
    ? "TERMINATE_BLOCKER_ALERT"
    : "TERMINATE_CONTACT_ALERT";

async function deleteContact(userNumber: string, account: string): Promise<FriendProfile> {
  const stranger = { ...asStranger(userNumber), isFavorite: false };
  return changeContact(userNumber, account, {
    send: () => apiService.removeFriend({ friendNumber: userNumber }),
    store: () => storeContact(stranger, removalOf(userNumber, account, true), account),
  });
}

/** The block comes first: should a later step fail, the person can at least write no more. */
async function terminateContact(userNumber: string, account: string): Promise<FriendProfile> {
  assertSignedIn(account);
  await justBlockUser({ userNumber }).catch((error: unknown) => {
    // A server that was put back may have forgotten his account. Then nobody is left to be blocked.
    if (!isNobody(error)) throw error;
  });
  const friend = await deleteContact(userNumber, account);
  await deleteCallLogsOnTerminate(userNumber);
  assertSignedIn(account);
  await deleteChatForEveryOne(friend, { notify: true }).catch((error: unknown) => {
    // All is done here. Over a slow line the other side hears of it later, and perhaps nobody is there any more.
    if (!(error instanceof DeadlineError || error instanceof MessageRefusedError)) throw error;
  });
  return friend;
}

export async function removeFriend(
  { userNumber, userName }: Pick<FriendProfile, "userNumber"> & { userName?: string },
  { isDelete, skipConfirm, onLoading }: RemovalOptions = {},
): Promise<RemovalOutcome> {
  const account = requireCurrentUser();
  const name = userName || formatNumber(userNumber);
  const isWanted = await alertService.ask({
    skip: skipConfirm,
    title: translateText(isDelete ? "DELETE_CONTACT_TITLE" : "TERMINATE_CONTACT_TITLE", name),
    message: translateText(isDelete ? "DELETE_CONTACT_ALERT" : cutOffWarning(userNumber)),
    confirmText: translateText(isDelete ? "DELETE" : "TERMINATE"),
    style: "destructive",
  });
  if (!isWanted) return { status: "error" };

  onLoading?.();
  try {
    const remove = isDelete ? deleteContact : terminateContact;
    return { status: "ok", data: await remove(userNumber, account) };
  } catch (error) {
    alertFailure("Removing a contact", error);
    return { status: "error" };
  }
}
