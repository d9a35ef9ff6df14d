/** Nothing is erased here, and nobody is told, before the server has agreed. */
import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { askOnceReachable, isUndecided, sendUntilDecided } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { DeadlineError } from "@/core/async/deadline";
import { askingNow } from "@/core/async/newestWord";
import { inBackground, tolerate } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { deleteChatForEveryOne } from "@/messaging/control/chats/erasing";
import { changeContact, type FriendUpdate, lookAgain } from "@/messaging/control/friends/actions";
import { justBlockUser } from "@/messaging/control/friends/blocking";
import { assertSignedIn } from "@/messaging/friends/store";
import { createChatID } from "@/wire/chatId";
import { EFriendActionEventType } from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { deleteCallLogsOnTerminate } from "../callLogs/logs";
import { withMainSpinner } from "../device/spinner";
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

const asStranger = (userNumber: string) => ({
  userNumber,
  userName: formatNumber(userNumber),
  isInMyContacts: false,
});

/** With the chat's id, the other phone asks the server again. */
function removalOf(userNumber: string, account: string, isTerminate?: true): FriendUpdate {
  const data = { chatId: createChatID(account, userNumber) };
  return { action: EFriendActionEventType.removed, data, isTerminate };
}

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
  await justBlockUser({ userNumber });
  const friend = await deleteContact(userNumber, account);
  await deleteCallLogsOnTerminate(userNumber);
  assertSignedIn(account);
  await deleteChatForEveryOne(friend, { notify: true }).catch((error: unknown) => {
    // All is done here, and over a slow line the other side hears of it later.
    if (!(error instanceof DeadlineError)) throw error;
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
    message: translateText(isDelete ? "DELETE_CONTACT_ALERT" : "TERMINATE_CONTACT_ALERT"),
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

/** One who can't be asked after, such as a closed account, doesn't cost the others. */
async function lookAtAll(numbers: readonly string[], account: string): Promise<void> {
  for (const userNumber of numbers) {
    assertSignedIn(account);
    const looking = askOnceReachable(() => lookAgain(userNumber, account));
    await tolerate("Asking how a contact is kept", looking);
  }
}

/** For when only the server knows who has been removed. */
const askAfter = (numbers: readonly string[], account: string) =>
  inBackground("Asking after the contacts", lookAtAll(numbers, account));

async function emptyAddressBook(account: string): Promise<void> {
  const contacts = await dbService.getMyFriendsInMyContacts(false, account);
  const numbers = contacts.map(({ userNumber }) => userNumber);
  assertSignedIn(account);
  const asked = askingNow();
  try {
    await sendUntilDecided(apiService.removeAllFriends);
  } catch (error) {
    if (isUndecided(error)) askAfter(numbers, account);
    throw error;
  }
  async function remove(userNumber: string): Promise<void> {
    // He may have been added again since.
    if (dbService.isFriendOutrun(userNumber, account, asked))
      return askAfter([userNumber], account);
    await storeContact(asStranger(userNumber), removalOf(userNumber, account), account, true);
  }
  try {
    for (const userNumber of numbers) {
      await dbService.changeFriend(userNumber, account, () => remove(userNumber));
    }
  } finally {
    await dbService.getAndDispatchContacts(false, account);
  }
}

/** Chats, favourites and blocks stay as they are. */
export async function removeAllContacts(): Promise<{ status: "ok" | "error" }> {
  const account = requireCurrentUser();
  const isWanted = await alertService.ask({
    message: translateText("REMOVE_ALL_CONTACTS_DESC"),
    cancelText: translateText("NO"),
    confirmText: translateText("YES"),
    style: "destructive",
  });
  if (!isWanted) return { status: "error" };
  try {
    await withMainSpinner(() => emptyAddressBook(account));
    return { status: "ok" };
  } catch (error) {
    alertFailure("Removing all contacts", error);
    return { status: "error" };
  }
}
