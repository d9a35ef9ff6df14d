/** The HTTP clients of the signed-in account and of the device, each with its token. */
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { device } from "@/device";
import { ApiError } from "../errors";
import type { HttpClient } from "./http";

export interface TokenClient extends HttpClient {
  readonly token: string;
}

export interface UserClient extends TokenClient {
  /** The account whose token this client carries; empty when it was built before anybody signed in. */
  readonly account: string;
  /** The client's request is the session's last. */
  readonly endsSession?: boolean;
}

export type UserSlot = "apiClient" | "nodeClient" | "friendsClient" | "backupClient";
export type DeviceSlot = "unAuthClient" | "stickersClient";

type Slots = Record<UserSlot, UserClient> &
  Record<DeviceSlot, TokenClient> & { maintenanceClient: HttpClient };

const JSON_BODY = { "Content-Type": "application/json" };
const NO_CACHE = { "Cache-Control": "no-cache", Pragma: "no-cache", Expires: "0" };

export const slots: Partial<Slots> = {};

export function hasClient(slot: keyof Slots): boolean {
  return slots[slot] !== undefined;
}

export function clientIn<Slot extends keyof Slots>(slot: Slot): Slots[Slot] {
  const client = slots[slot];
  if (!client) throw new ApiError("not-sent", `There is no ${slot} to send the request with`);
  return client;
}

/** The record knows of a switch before `globalState.currentUser` does. */
export function accountInRecord(): string {
  return corvelService.get().userNumber ?? "";
}

export function assertStillCurrent(account: string): void {
  if (accountInRecord() !== account) {
    throw new ApiError("account-changed", "The account changed before the request was through");
  }
}

function bearer(token: string): { Authorization: string } {
  return { Authorization: `Bearer ${token}` };
}

export function nodeHeaders(token: string): Record<string, string> {
  return { ...JSON_BODY, "x-access-token": token };
}

/** The services know an account by its token, and otherwise the device. */
function userHeaders(account: string, token: string): Record<string, string> {
  return { ...bearer(token), ...JSON_BODY, utoken: account ? token : device.info.uniqueId };
}

function buildUserClients(): void {
  const { api, node, maintenance, friendsApi, yarvobackup } = globalState.apiUrls;
  const account = accountInRecord();
  const token = corvelService.get().authToken ?? "";
  const nodeToken = corvelService.get().x_access_token ?? "";
  const headers = userHeaders(account, token);

  slots.apiClient = { baseUrl: api, headers, token, account };
  slots.nodeClient = {
    baseUrl: node,
    headers: { ...nodeHeaders(nodeToken), ...NO_CACHE },
    token: nodeToken,
    account,
  };
  slots.maintenanceClient = { baseUrl: maintenance, headers: JSON_BODY };
  slots.friendsClient = { baseUrl: friendsApi, headers, token, account };
  slots.backupClient = yarvobackup
    ? {
        baseUrl: yarvobackup,
        headers: { ...bearer(token), ...JSON_BODY, ybtoken: token },
        token,
        account,
      }
    : undefined;
}

/** Clients keep the token they were built with: call this after every change of it. */
export async function setAPIInstance(): Promise<void> {
  buildUserClients();
}

/** The client for the signed-in account's requests. */
export function ownClientIn(slot: UserSlot): UserClient {
  // A client built before somebody signed in, whose record is still being saved, would carry no token.
  if (!clientIn(slot).token && accountInRecord()) buildUserClients();
  const client = clientIn(slot);
  // Between a switch and the rebuilding, one account's data would go out as another's.
  if (client.account && accountInRecord()) assertStillCurrent(client.account);
  return client;
}

export function clearAPIInstance(): void {
  slots.apiClient = slots.nodeClient = slots.friendsClient = slots.backupClient = undefined;
}

/** For a sign-in that holds a token and hasn't stored its account yet. */
export async function setNodeApiInstance(token: string): Promise<void> {
  const baseUrl = globalState.apiUrls.node;
  slots.nodeClient = { baseUrl, headers: nodeHeaders(token), token, account: accountInRecord() };
}

export function deviceClient(baseUrl: string, token: string): TokenClient {
  return {
    baseUrl,
    headers: { ...bearer(token), ...JSON_BODY, utoken: device.info.uniqueId },
    token,
  };
}

/** Carries the token that a proof has won, whoever is signed in. */
export function proofClient(token: string): HttpClient {
  return {
    baseUrl: globalState.apiUrls.api,
    headers: { ...bearer(token), ...JSON_BODY, utoken: token },
  };
}

export function buildDeviceClients(token: string): void {
  slots.unAuthClient = deviceClient(globalState.apiUrls.api, token);
  slots.stickersClient = deviceClient(globalState.apiUrls.stickerApi, token);
}

export function heartBeatClient(): HttpClient {
  return { baseUrl: globalState.apiUrls.heartBeat, headers: NO_CACHE };
}

export function tutorialsClient(): UserClient {
  const account = accountInRecord();
  const token = corvelService.get().authToken ?? "";
  const baseUrl = globalState.apiUrls.tutorialsApi;
  return { baseUrl, headers: userHeaders(account, token), token, account };
}

/** Names no content type: the multipart encoder sets one, with its boundary. */
export function uploadClient(role: "api" | "fileUploader"): UserClient {
  const token = corvelService.get().authToken ?? "";
  return {
    baseUrl: globalState.apiUrls[role],
    headers: { ...bearer(token), utoken: token },
    token,
    account: accountInRecord(),
  };
}
