/** Nothing in the app calls these. They are part of what this room offers. */

import { apiService } from "@/api";
import { refusalCode } from "@/api/errors";
import { alertFailure } from "@/api/tellFailure";
import { askOnceReachable, isUndecided, sendUntilDecided } from "@/api/undecided";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { alertService, showMessage } from "@/core/alerts";
import { watchAccount } from "@/core/async/lateReplies";
import { askingNow } from "@/core/async/newestWord";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { isImageOrVideo } from "@/core/helpers/content";
import { navigationEmit, Screens } from "@/core/navigation";
import { checkPermissions } from "@/core/permissions";
import { type PerAccount, type Pref, prefs } from "@/core/prefs";
import { fetchWhole } from "@/core/server/fetchWhole";
import { appStore, ECallLogsType, setLogsSelectedTabs } from "@/core/store";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device, type PermissionName } from "@/device";
import { lookAgain } from "@/messaging/control/friends/actions";
import { assertSignedIn } from "@/messaging/friends/store";
import { markRead } from "@/messaging/telling/readSync";
import { createChatID, isOneToOne } from "@/wire/chatId";
import { EUPDATEUSERINFO } from "@/wire/enums";
import { listFrom, recordFrom } from "@/wire/json";
import { type CallLogInput, toCallLog } from "@/wire/records/callLog";
import type { MessageRecord } from "@/wire/records/message";
import { APP_VERSION } from "@/wire/version";
import { groupMessages, opening, requireGroup } from "./chat/opening";
import { asStranger, removalOf } from "./contacts/removal";
import { storeContact } from "./contacts/saveContact";
import { withMainSpinner } from "./device/spinner";
import { addresses } from "./links/addresses";
import { openLinkIfNamed } from "./links/openLink";
import { type AttachmentMethod, attachmentsFor, type SendKind } from "./menus/attachments";
import { type FriendNews, tellAllFriends } from "./retention/deletedAccount";
import {
  type BiometricSettings,
  type BiometricSupportData,
  getBiometricSupportData,
  getDeviceBiometricSettingFromPreferences,
  UNKNOWN_BIOMETRIC_SUPPORT,
} from "./security/biometrics";
import { initAppMetaData } from "./server/settings";
import { getFloatedAppVersion } from "./server/versions";
import { navigateToDeviceBlocked } from "./session/deviceBlocked";

async function adoptDeviceToken(): Promise<void> {
  // Taken before the request, because the sign-in it guards against can happen while the reply is
  // on its way.
  const isSameAccount = watchAccount();
  const reply = await apiService.requestDeviceToken();
  if (reply.status === "error") {
    if (refusalCode(reply.data) === "device_blocked") navigateToDeviceBlocked();
    return;
  }
  // Somebody signed in meanwhile, and the record holds that account's own token.
  if (!isSameAccount()) return;
  await corvelService.set({ authToken: reply.data });
  await apiService.setAPIInstance();
  await initAppMetaData();
}

/** While nobody is signed in: lets the usual clients speak for the device. Never rejects. */
export function getAuthToken(): Promise<void> {
  return tolerate("Getting a device token", adoptDeviceToken());
}

/** What is kept of a call that the server reports. */
export function generateLocalCallLog(record: CallLogInput): CallLogInput {
  // The number leaves the entry as caller and comes back as from; the other fields stay as
  // toCallLog gives them.
  const { caller, ...entry } = toCallLog(record);
  return { ...entry, from: caller };
}

/**
 * Chooses the tab but doesn't navigate. Without missed calls the tab selected earlier stays.
 */
export function goToCallLogs(hasMissedCalls: boolean): void {
  if (hasMissedCalls) appStore.dispatch(setLogsSelectedTabs(ECallLogsType.MISSED_CALLS));
}

export async function clearCallHistoryInChat(chatId: string): Promise<void> {
  // Read before the first await, so the last message is set for the account that asked, even if
  // another signs in while the calls are being cleared.
  const account = currentUserNumber();
  await dbService.clearCallHistoryWithConversationId(chatId);
  await dbService.setLastMessageOnMessageDelete(chatId, account);
}

export async function clearClutterMessagesFromDB(chatId: string): Promise<void> {
  const account = currentUserNumber();
  await dbService.clearClutterMessagesWithConversationId(chatId);
  await dbService.setLastMessageOnMessageDelete(chatId, account);
}

/** The keys of a group must not outlive it. */
export async function deleteGroupIfDeletedLocally({ chatId }: { chatId: string }): Promise<void> {
  const account = currentUserNumber();
  // Does nothing for a one-to-one chat, or while the group itself is still stored.
  if (isOneToOne(chatId) || (await dbService.getConversationsbyId(chatId))) return;
  await dbService.removeGroupKeys(chatId, account);
}

/** The pictures and videos of a group, or else of the chat with `userNumber`, oldest first. */
export async function loadAllImages(
  userNumber: string,
  groupId: string | null = null,
): Promise<MessageRecord[]> {
  const media = await dbService.getMediaMsgs(
    groupId ?? createChatID(currentUserNumber(), userNumber),
  );
  // filter makes a new array, so sorting in place doesn't reach the one that the database call
  // returned. Times are compared as numbers, since as text 900 would come after 1000.
  return media
    .filter(({ type }) => isImageOrVideo(type))
    .sort((one, other) => Number(one.time) - Number(other.time));
}

/** Forgets the chat list's previews of an account that is being removed. */
export async function deletePrefereneLastMessages(userNumber = ""): Promise<void> {
  const account = userNumber || currentUserNumber();
  for (const { chatId } of await dbService.getAllChatIdsForUser(account)) {
    dbService.removeLastMessageForChatInPreferences(chatId, account);
  }
}

/** Asks the server for each number. One that fails, such as a closed account, doesn't cost the others. */
async function lookAtAll(numbers: readonly string[], account: string): Promise<void> {
  for (const userNumber of numbers) {
    // Stands outside tolerate, so a change of account ends the round, while a failed question
    // costs only its own number. One question goes out at a time.
    assertSignedIn(account);
    const looking = askOnceReachable(() => lookAgain(userNumber, account));
    await tolerate("Asking how a contact is kept", looking);
  }
}

/** For when only the server knows who has been removed. */
const askAfter = (numbers: readonly string[], account: string) =>
  inBackground("Asking after the contacts", lookAtAll(numbers, account));

/**
 * Removes the contacts on the server first and only then here, one by one. If the server call
 * fails, no contact has been changed here, and the error reaches removeAllContacts, which tells
 * the person.
 */
async function emptyAddressBook(account: string): Promise<void> {
  const contacts = await dbService.getMyFriendsInMyContacts(false, account);
  const numbers = contacts.map(({ userNumber }) => userNumber);
  assertSignedIn(account);
  // Noted before the request goes out, so that remove can tell a contact changed after this moment
  // from one that the request covered.
  const asked = askingNow();
  try {
    await sendUntilDecided(apiService.removeAllFriends);
  } catch (error) {
    // Undecided means that the server may or may not have carried it out, so it is asked number by
    // number in the background.
    if (isUndecided(error)) askAfter(numbers, account);
    throw error;
  }
  async function remove(userNumber: string): Promise<void> {
    // The contact may have been added again since.
    if (dbService.isFriendOutrun(userNumber, account, asked))
      return askAfter([userNumber], account);
    await storeContact(asStranger(userNumber), removalOf(userNumber, account), account, true);
  }
  try {
    for (const userNumber of numbers) {
      await dbService.changeFriend(userNumber, account, () => remove(userNumber));
    }
  } finally {
    // Also runs when a removal fails halfway, so that the list shown matches the contacts removed
    // up to then.
    await dbService.getAndDispatchContacts(false, account);
  }
}

/** Chats, favourites and blocks stay as they are. */
export async function removeAllContacts(): Promise<{ status: "ok" | "error" }> {
  // Settled before the question is put, so the answer applies to the account that was asked;
  // emptyAddressBook checks that it is still signed in.
  const account = requireCurrentUser();
  const isWanted = await alertService.ask({
    message: translateText("REMOVE_ALL_CONTACTS_DESC"),
    cancelText: translateText("NO"),
    confirmText: translateText("YES"),
    style: "destructive",
  });
  // Saying no gives the same status as a failure, but no alert.
  if (!isWanted) return { status: "error" };
  try {
    await withMainSpinner(() => emptyAddressBook(account));
    return { status: "ok" };
  } catch (error) {
    alertFailure("Removing all contacts", error);
    return { status: "error" };
  }
}

/** Camera and microphone are asked for when they are first used. */
const ASKED_AFTER_SIGN_IN: readonly PermissionName[] = ["notifications"];

export async function permissionValidatorAndroid() {
  const answers = await checkPermissions(ASKED_AFTER_SIGN_IN);
  // Any answer but granted counts as still to take: with notifications denied, grantedFlag is
  // false and the list holds notifications.
  const permissionsToTake = ASKED_AFTER_SIGN_IN.filter((name) => answers[name] !== "granted");
  return { grantedFlag: permissionsToTake.length === 0, permissionsToTake };
}

export function setYarvoHelperSettingForUser(setting: PerAccount<Pref<boolean, true>>): void {
  setting.of(currentUserNumber()).set(true);
}

export function getAcountRecoveryCount(): number {
  return prefs.accountRecoveryCount.get();
}

export function setAcountRecoveryCount(count: number): void {
  prefs.accountRecoveryCount.set(count);
}

export function showCustomToast(text: string): void {
  showMessage(text, "neutral");
}

export function getUniqueDeviceNumber(): string {
  return device.info.uniqueId;
}

export function getWebAgent(): void {
  openLinkIfNamed(globalState.userAgentServer);
}

/**
 * Pairs with getActionSheetMethod: the position of an option here is the index expected there, so
 * both need the same kind and isNoteToSelf.
 */
export function getActionSheetOptions(kind: SendKind, isNoteToSelf = false) {
  return attachmentsFor(kind, isNoteToSelf).map(({ label, icon }) => ({
    text: translateText(label),
    icon,
  }));
}

export function getActionSheetMethod(
  index: number,
  kind: SendKind,
  isNoteToSelf = false,
): AttachmentMethod | null {
  // An index outside the list, such as -1, gives null.
  return attachmentsFor(kind, isNoteToSelf)[index]?.method ?? null;
}

export function updateProfilePictureEvent(data: FriendNews): Promise<void> {
  // appVersion comes last and so replaces one that data may carry.
  return tellAllFriends(EUPDATEUSERINFO.PROFILE_IMAGE, { ...data, appVersion: APP_VERSION });
}

export async function getDeviceBiometricSetting(): Promise<BiometricSettings> {
  return getDeviceBiometricSettingFromPreferences();
}

/** Asks the device only until the switches are stored; after that `isSupported` means nothing. */
export async function getBiometricWithoutSupport(): Promise<BiometricSupportData> {
  if (prefs.isBiometricEnabledForLogin.isStored()) {
    // Anything stored other than FaceID reads as TouchID.
    const supportedType = prefs.supportedBiometric.get() === "FaceID" ? "FaceID" : "TouchID";
    return {
      touchIdData: { ...UNKNOWN_BIOMETRIC_SUPPORT.touchIdData, supportedType },
      deviceBiometricSettings: getDeviceBiometricSettingFromPreferences(),
    };
  }
  const data = await getBiometricSupportData();
  // Nothing is stored for a device without support, so the next call asks it again. Storing the
  // login switch is what makes later calls take the short way above.
  if (data.touchIdData.isSupported) {
    prefs.isBiometricEnabledForLogin.set(data.deviceBiometricSettings.isEnabledForLogin);
    prefs.isBiometricEnabledForUnlock.set(data.deviceBiometricSettings.isEnbaledForUnlock);
    prefs.supportedBiometric.set(data.touchIdData.supportedType);
  }
  return data;
}

const DEADLINE_MS = 15_000;

/**
 * Only the start is anchored, so more parameters may follow the id, as in id=a.b&hl=en.
 */
const DETAILS_PAGE = /^https?:\/\/[^/]+\/store\/apps\/details\?id=[A-Za-z\d.]+/;

const LISTED_VERSION =
  /<span class="htlgb"><div class="IQ1z0d"><span class="htlgb">(\d+(?:\.\d+){0,2})<\/span>/;

/**
 * The address must already have a query, since the time is added with an ampersand; both callers
 * see to that. The changing time and the header keep an older cached page from being the answer.
 */
async function freshText(address: string): Promise<string> {
  const { body } = await fetchWhole(`${address}&timeStamp=${Date.now()}`, DEADLINE_MS, {
    headers: { "cache-control": "no-cache" },
  });
  return body.text();
}

export async function getAndroidVersion(storeUrl: string): Promise<string> {
  if (!DETAILS_PAGE.test(storeUrl)) throw new Error("androidStoreURL is invalid.");
  const version = LISTED_VERSION.exec(await freshText(storeUrl))?.[1];
  if (!version) throw new Error("can't get android app version.");
  return version;
}

export async function getIOSStoreVersion(storeUrl: string): Promise<string> {
  // The greedy start makes this take the last id that digits follow: a path ending in
  // /id12/id345?mt=8 yields 345.
  const id = /.+id(\d+)/.exec(storeUrl)?.[1];
  if (!id) throw new Error("iosStoreURL is invalid.");
  if (!addresses.storeLookup) throw new Error("This build names no store to ask.");
  const { results } = recordFrom(await freshText(`${addresses.storeLookup}?id=${id}`));
  // Only the first result counts, and a version that isn't text is treated as not released.
  const { version } = recordFrom(listFrom(results)[0]);
  if (typeof version !== "string") throw new Error(`appID(${id}) is not released.`);
  return version;
}

const NEW_CURVE_SINCE = 4;

/**
 * Both limits are compared as plain numbers, so they must have the form that getFloatedAppVersion
 * returns.
 */
const PDF_SHARING_SINCE = 4.11;

/**
 * Version 4 itself is new already; checkIfCommunicationRestricted uses the same limit from the
 * other side.
 */
export function isNewCurve(version?: string): boolean {
  return getFloatedAppVersion(version) >= NEW_CURVE_SINCE;
}

export function hasSupportForPdfSharing(version?: string): boolean {
  return getFloatedAppVersion(version) >= PDF_SHARING_SINCE;
}

/** Whether one of them runs an app too old to agree keys with. An unknown version counts as new. */
export function checkIfCommunicationRestricted(
  people: { appVersion?: string } | readonly { appVersion?: string }[],
): boolean {
  // Wrapping and flattening lets one person and a list take the same path. One old app is enough
  // for true, and an empty list gives false.
  return [people]
    .flat()
    .some(({ appVersion }) => getFloatedAppVersion(appVersion) < NEW_CURVE_SINCE);
}

export function openGroupChat(chatId: string): Promise<void> {
  return opening("Opening a group chat", async (mayShow) => {
    writeLogToFile("Opening group chat");
    markRead(chatId);
    const groupDetail = requireGroup(await dbService.getConversationsbyId(chatId));
    const page = await dbService.getConversationsFirstChunk(chatId);
    // Asked after the last await and before the shared state is touched, so an opening that may no
    // longer show leaves currentChat and the pages alone.
    if (!mayShow()) return;

    globalState.currentChat = chatId;
    const messages = groupMessages(page);
    navigationEmit({
      type: "push",
      routeName: Screens.groupChat,
      key: `chat${chatId}`,
      params: { groupDetail, messages, hasOlder: page.hasOlder, isFromInviteLink: true },
    });
  });
}
