import { delay } from "@/core/async/deadline";
import { createSharedRuns } from "@/core/async/serial";
import { followPin } from "@/core/changedPin";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import type { OkReply, RefusedReply } from "@/wire/records/account";
import { type NewPinWord, newPinWord } from "@/wire/records/newPin";
import { ApiError, RefusalError } from "../errors";
import { pendingSecret, type SecretChange } from "../pendingSecret";
import {
  accountInRecord,
  assertStillCurrent,
  clientIn,
  setAPIInstance,
  type UserClient,
} from "./clients";
import { send } from "./http";
import { filledText, reply } from "./reply";

const TOKEN_REFRESH_MS = 35 * 60 * 60 * 1000;
const ACCOUNT_WAIT_MS = 1500;

export interface AccountCredentials {
  userNumber?: string | null;
  /** The password digest. */
  password?: string | null;
}

interface StoredCredentials extends AccountCredentials {
  /** The digest of the PIN by which this phone goes. */
  pin?: string | null;
}

export type NodeAuthResult =
  | (OkReply<string> & { auth: string; newPin?: NewPinWord | undefined })
  | (RefusedReply & { statusCode: string });

const nodeAuthInFlight = createSharedRuns<NodeAuthResult>();
const renewalInFlight = createSharedRuns<void>();
let lastRenewedToken: string | undefined;
/** Of the session that was last ended here. */
let endedToken: string | undefined;

/** When a token asked for now is due to be replaced, in the form in which that is stored. */
export function tokenRefreshDate(): string {
  return String(getAccurateTime() + TOKEN_REFRESH_MS);
}

/** A missing or unreadable date hasn't passed. */
export function hasPassed(refreshDate: string | null | undefined): boolean {
  return Boolean(refreshDate) && Number(refreshDate) < getAccurateTime();
}

export function isTokenDue(): boolean {
  return hasPassed(corvelService.get().authTokenRefreshDate);
}

/**
 * Asks for a user token, and stores nothing. Only calls with the same credentials share a request. The server says
 * whether `pin` is a former one.
 */
export function nodeAuth(
  { userNumber, password }: AccountCredentials,
  pin?: string,
): Promise<NodeAuthResult> {
  return nodeAuthInFlight(`${userNumber}:${password}`, async () => {
    const servedAt = prefs.servedAt.of(userNumber ?? "").get();
    const body = { userNumber, password, pin, deviceUdid: device.info.uniqueId, servedAt };
    const sent = send(clientIn("apiClient"), { method: "POST", path: "transporter/ntksync", body });
    const answer = await reply(sent, filledText);
    const { statusCode, newPin } = recordFrom(await sent);
    return answer.status === "ok"
      ? { ...answer, auth: answer.data, newPin: newPinWord.safeParse(newPin).data }
      : { ...answer, statusCode: textFrom(statusCode) };
  });
}

/**
 * Asks for a token by the stored password. Where the server refuses that, by the new password that
 * was sent, if any: it may have arrived though no answer came. `change` is then the record that the
 * server has already, and is still to be stored.
 */
export async function authByStored(
  stored: StoredCredentials,
): Promise<{ answer: NodeAuthResult; change?: SecretChange }> {
  const pending = () => pendingSecret(stored.userNumber ?? "");
  // Amid a change, nobody knows yet which PIN holds.
  const answer = await nodeAuth(stored, (!pending() && stored.pin) || undefined);
  if (answer.status === "ok" || answer.statusCode !== "invalid-creds") return { answer };
  const change = pending();
  if (!change?.password || change.password === stored.password) return { answer };
  const second = await nodeAuth({ ...stored, password: change.password });
  return second.status === "ok" ? { answer: second, change } : { answer };
}

/** Resolves once the clients carry a current user token. */
export async function getAuthToken(force = false): Promise<""> {
  const account = accountInRecord() || (await accountAfterWait());
  if (force || isTokenDue()) await renew(account);
  else await setAPIInstance();
  return "";
}

/**
 * The client for signing out. Until the reply is here, the record still has all that renewing a
 * token takes, and a renewal for any other request would sign this device in again.
 */
export function farewellClient(): UserClient {
  const client = { ...clientIn("apiClient"), endsSession: true };
  endedToken = client.token;
  return client;
}

/** Replaces the token of a client that met HTTP 401, provided its account is still the current one. */
export async function reauthenticate(refused: UserClient): Promise<void> {
  const account = refused.account || accountInRecord() || (await accountAfterWait());
  assertStillCurrent(account);
  const stored = corvelService.get().authToken;
  // A slow request may be refused after the renewal that its neighbours caused is over.
  if (stored && stored === lastRenewedToken && stored !== refused.token) await setAPIInstance();
  else await renew(account, refused.endsSession);
  assertStillCurrent(account);
}

/** A sign-in may be just about to store its record. */
async function accountAfterWait(): Promise<string> {
  await delay(ACCOUNT_WAIT_MS);
  const account = accountInRecord();
  if (!account) throw new ApiError("signed-out", "Nobody is signed in");
  return account;
}

async function renew(account: string, endsSession = false): Promise<void> {
  const { authToken, password, pin } = corvelService.get();
  if (authToken && authToken === endedToken && !endsSession) {
    throw new ApiError("signed-out", "The account is being signed out");
  }
  await renewalInFlight(`${account}:${password}`, async () => {
    // This happens during a recovery. Asking all the same would count as a wrong attempt against the account.
    if (!password) throw new ApiError("signed-out", "There is no password to renew the token with");
    const refreshDate = tokenRefreshDate();
    const { answer, change } = await authByStored({ userNumber: account, password, pin });
    if (answer.status === "error") {
      const { data, statusCode } = answer;
      throw new RefusalError(typeof data === "string" ? { statusCode, message: data } : data);
    }

    assertStillCurrent(account);
    lastRenewedToken = answer.data;
    // The new record is saved with the token, in one write.
    if (change) corvelService.merge(change);
    if (answer.newPin) {
      followPin(answer.newPin);
      // A kill mustn't leave a phone that has the token, and doesn't know of the PIN.
      await tolerate("Noting a changed PIN", device.settings.flush());
      assertStillCurrent(account);
    }
    await storeToken(answer.data, refreshDate);
    assertStillCurrent(account);
    await setAPIInstance();
  });
}

/** A token that couldn't be saved still serves from memory until the next start. */
async function storeToken(token: string, refreshDate: string): Promise<void> {
  const saved = corvelService.set({
    authToken: token,
    x_access_token: token,
    authTokenRefreshDate: refreshDate,
    x_access_tokenRefreshDate: refreshDate,
  });
  await tolerate("Saving the renewed token", saved);
}
