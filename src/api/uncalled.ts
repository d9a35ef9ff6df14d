/** Nothing in the app calls these. They are part of what this room offers. */

import { corvelService } from "@/core/corvel";
import { inBackground, logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import type { ECallType } from "@/wire/enums";
import { parseJson } from "@/wire/json";
import type { ApiReply, OkReply } from "@/wire/records/account";
import { assertConfigured, postToBackupServer } from "./endpoints/backup";
import { recoveryMeans } from "./endpoints/entry";
import type { Friend } from "./endpoints/friends";
import { isTaken } from "./endpoints/loginId";
import { upload } from "./endpoints/media";
import { loadSecurityQuestions } from "./endpoints/recovery";
import { maintenanceGet } from "./endpoints/service";
import {
  accountInRecord,
  clientIn,
  deviceClient,
  nodeHeaders,
  ownClientIn,
  slots,
} from "./requests/clients";
import { ensureDeviceToken, tokenFirstGet, tokenFirstPost } from "./requests/deviceForms";
import { postDeviceFields } from "./requests/deviceToken";
import { exchange, type HttpClient, send } from "./requests/http";
import { path } from "./requests/path";
import { accepted, filledText, reply } from "./requests/reply";
import {
  friendsGet,
  get,
  nodejsGet,
  nodejsPost,
  ownerPost,
  post,
  withStoredPassword,
} from "./requests/userForms";

/** One request for a device token, which is neither stored nor taken into use. */
export const requestDeviceToken = (): Promise<ApiReply<string>> =>
  reply(postDeviceFields(), filledText);

export const checkNum = ({ userNumber }: { userNumber: string }) =>
  reply(tokenFirstGet(path`Account/checknum?userNumber=${userNumber}`), recoveryMeans);

/**
 * As a POST this counts as a change. After HTTP 401 it goes out again with the renewed token,
 * unless the chats were open at the first sending and the PIN turns out to have changed: then it
 * rejects with "not-sent".
 */
export const verifyDecoyPin = (PIN: string, EnticeKey: string) =>
  reply(post("users/venticekey", { PIN, EnticeKey }));

export const updateUserUDID = (body: object) => reply(post("users/modifier", body));

/** Rejects with an `ApiError`, whose `status` tells rate limiting (429) from other failures. */
export function ybPost(path: string, body?: object): Promise<ApiReply> {
  return reply(postToBackupServer(path, body));
}

/** Doesn't renew the token. */
export async function ybTestApi(): Promise<unknown> {
  // Comes before the client is looked up. The function is async, so whatever this throws reaches
  // the caller as a rejection.
  assertConfigured();
  // Goes straight to `send`, so an HTTP 401 reaches the caller as it is, and the answer comes back
  // without the wrapping of `reply`.
  return send(clientIn("backupClient"), { method: "GET", path: "/YarvoBackup" });
}

export const getMaintenanceStatus = () => reply(maintenanceGet("maintenance"));

export const deleteSingleChat = ({ chatId, status }: { chatId: string; status: string }) =>
  reply(nodejsGet(path`conversations/${chatId}/${status}`));

/** Sends nothing: linked devices are listed from the local database. */
export function getUserDevice(): void {}

export const deleteSingleCallLog = (id: string) =>
  accepted(nodejsGet(path`deleteCallRecord/${id}`));

/**
 * Through the `nodeClient`, so the answer isn't passed through `endOutsideDecoy`, as that of
 * `post` is. It still rejects if the account has left meanwhile.
 */
export const addCallMetaData = (body: object) => reply(nodejsPost("saveMetaData", body));

/**
 * A GET counts as a question: after HTTP 401 it is repeated once with the new token, even if the
 * PIN has changed.
 */
export const getCallMetaData = () => reply(nodejsGet("getCallMetaData"));

export const deleteCallMetaData = ({ userNumber }: { userNumber: string }) =>
  reply(nodejsGet(path`deleteCallMetaData/${userNumber}`));

/**
 * The id travels in the path, and only the status in the body.
 */
export const updateCallStatus = (id: string, status: ECallType) =>
  reply(nodejsPost(path`updateStatus/${id}`, { status }));

export const getSwitchAccountCounts = (body: object) =>
  reply(nodejsPost("messages/getMessagesCount", body));

export const getPushConversation = (pushId: string) =>
  reply(nodejsPost("push/getPushConversation", { pushId }));

export const registerUserV2 = (body: object) => reply(tokenFirstPost("users/registerv2", body));

export const registerUserWithLoginID = (body: object) =>
  reply(tokenFirstPost("users/registerloginid", body));

/**
 * Takes a whole `Friend`, but sends only its number.
 */
export const getFriends = ({ friendNumber }: Friend) =>
  reply(get(path`userFriend/getuser?friendNumber=${friendNumber}`));

/**
 * The password is a getter on the body, so the repeat after a renewed token reads it afresh. Hand
 * the object on as it is: spreading it into another would read the password once and fix it.
 */
export const removeAllFriends = () =>
  accepted(post("userFriend/unfriendall", withStoredPassword()));

export const getFriendKeys = (keys: unknown) => reply(post("userFriend/confirmlogin", { keys }));

export const getSSPolicy = () => reply(friendsGet("UserFriend/sspolicyquons"));

/** Doesn't renew the token. */
export async function nodejsPut(path: string, body: unknown): Promise<ApiReply> {
  // Takes the client from its slot, unlike `nodejsDelete`. As the function is async, a failure to
  // get one becomes a rejection and isn't thrown at the caller.
  return reply(send(ownClientIn("nodeClient"), { method: "PUT", path, body }));
}

/** Doesn't renew the token, and needs no client. */
export function nodejsDelete(path: string): Promise<ApiReply> {
  return reply(send(directNodeClient(), { method: "DELETE", path }));
}

export const checkValidLink = (metaData: unknown) =>
  reply(post("users/validatelink", { metaData }));

/** As `verifyLoginID`, before there is an account. */
export const verifyLoginIDForNewUser = (loginID: string) =>
  reply(tokenFirstPost("users/vloginid", { loginID }), isTaken);

export const allocateLoginID = (body: object) => reply(tokenFirstPost("numbers/reserveylid", body));

/** A whole percentage, and "completed" in place of 100. */
export type UploadProgress = number | "completed";

/**
 * `share` is a fraction of the whole: 0.42 gives 42, 0.994 gives 99, and 0.996 rounds to 100 and
 * so gives "completed". That word can therefore come before the last bytes are sent, and more than
 * once. Only the promise of `uploadMedia` tells that the upload is over.
 */
function progressOf(share: number): UploadProgress {
  const percentage = Math.round(share * 100);
  return percentage === 100 ? "completed" : percentage;
}

/** Uploads a message's encrypted content; `data` is its address. */
export function uploadMedia(
  filePath: string,
  name: string,
  onProgress?: (progress: UploadProgress) => void,
): Promise<OkReply<string>> {
  // The name gets its ending here: "abc" is sent as "abc.txt", so pass it without one. Where the
  // caller wants no progress, `upload` gets undefined and no wrapper around nothing.
  const answer = upload({
    role: "api",
    path: "aws/uploadfilesv2",
    file: { path: filePath, mime: "text/plain" },
    partName: `${accountInRecord()} `,
    fileName: `${name}.txt`,
    onProgress: onProgress && ((share) => onProgress(progressOf(share))),
  });
  // The promised type has no refused form, so callers read `data` at once and must catch failures.
  return accepted(answer, filledText);
}

export const deleteGroupProfileImage = (pictureUrl: string, groupId: string) =>
  accepted(post("aws/removegp", { value: pictureUrl, key: groupId }));

export const validateYarvoNumber = (body: object) => reply(tokenFirstPost("users/roptions", body));

/** Resolves without waiting for the catalogue; `loadSecurityQuestions` waits. */
export async function getSecurityQuestions(): Promise<void> {
  // Awaited, so that the token is there before the questions are asked for. If this fails, the
  // caller gets the rejection and nothing is fetched.
  await ensureDeviceToken();
  // Not awaited: a failure from here on doesn't reach the caller.
  inBackground("Fetching the security questions", loadSecurityQuestions());
}

/**
 * The reported person's `userNumber` goes out as `reportedUser`.
 */
export const saveReportedUserInfo = (report: { userNumber: string; reason: string }) =>
  reply(
    nodejsPost("saveReportedUserInfo", { reportedUser: report.userNumber, reason: report.reason }),
  );

/** Best effort: resolves with whatever the server answers, and with nothing when it doesn't. */
export async function sendSilentPush(payload: object): Promise<unknown> {
  try {
    // `as const` keeps the method as the literal "POST"; otherwise its type would widen to string.
    const request = { method: "POST", path: "sendSilentPush", body: payload } as const;
    // A single exchange with the record's token, with no renewal. The parsing stands inside the
    // `try` too, so an error thrown by it is logged like a broken line.
    return parseJson((await exchange(directNodeClient(), request)).text);
  } catch (error) {
    logFailure("Sending a silent push", error);
    return undefined;
  }
}

/** Sends nothing: `getStickers` brings the new ones with the rest. */
export function getNewStickers(): void {}

// The first version of the e-mail codes, and codes by phone. The local server answers none of them.

export const sendCodeToEmail = ({ email }: { email: string }) =>
  reply(ownerPost("UsersRecovery/sendmail", { email: email.toLowerCase() }));

/**
 * While concealing with an account in the record, `ownerPost` rejects with "network" before
 * anything is sent.
 */
export const verifyEmailCode = (body: object) =>
  reply(ownerPost("UsersRecovery/verifyemail", body));

/**
 * Without a body, `post` sends an empty object.
 */
export const sendCodeToEmailFromLogin = () => reply(post("UsersRecovery/getcodemail"));

export const verfiyEmailCodeFromLogin = (body: object) =>
  reply(post("UsersRecovery/verifycodemailed", body));

export const sendMobileCode = ({ phoneNumber }: { phoneNumber: string }) =>
  reply(ownerPost("Users/getcode", { PhoneNumber: phoneNumber }));

export const verifyPhoneCode = ({ securityCode }: { securityCode: string }) =>
  reply(ownerPost("Users/verifycode", { securityCode }));

/**
 * The two fields are picked one by one, so anything else on the object that is passed in stays
 * here.
 */
export const twoFactorAuth = (proof: { phoneNumber: string; securityCode: string }) =>
  reply(
    ownerPost("users/tfbynum", {
      PhoneNumber: proof.phoneNumber,
      securityCode: proof.securityCode,
    }),
  );

export const SendLogin2FACode = () => reply(post("Users/sendtfcodep"));

export function initNodeHeader(): Record<string, string> {
  // Read from the record at each call, not from a slot. A missing token becomes text, so
  // `nodeHeaders` gets a string in any case.
  return nodeHeaders(corvelService.get().x_access_token ?? "");
}

/**
 * Changes the clients in place, so whoever already holds one sees the new address as well. Call it
 * after `globalState.apiUrls` has changed. An empty slot stays empty.
 */
export function refreshBaseUrls(): void {
  const { api, node, yarvobackup } = globalState.apiUrls;
  if (slots.apiClient) slots.apiClient.baseUrl = api;
  if (slots.nodeClient) slots.nodeClient.baseUrl = node;
  // The backup address may be missing; the client then keeps the one it has.
  if (slots.backupClient && yarvobackup) slots.backupClient.baseUrl = yarvobackup;
}

export async function setUnAuthorizedApiInstance(token: string): Promise<void> {
  // Replaces the whole client, with the address of this moment. `refreshBaseUrls` doesn't touch
  // this slot.
  slots.unAuthClient = deviceClient(globalState.apiUrls.api, token);
}

/** Carries the record's token of this moment, whether or not the slots are filled. */
function directNodeClient(): HttpClient {
  // Built anew for each request, so it follows a changed address without `refreshBaseUrls`.
  return { baseUrl: globalState.apiUrls.node, headers: initNodeHeader() };
}

export const ybResetRecovery = () =>
  reply(postToBackupServer("/api/Backup/reset", withStoredPassword()));
