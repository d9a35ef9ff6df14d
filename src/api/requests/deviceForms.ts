/*
 * Sends requests under the device's token, for use without a sign-in. One sender serves them all,
 * renewing a refused token and repeating the request once. The plain forms need a client in the
 * slot already, while the token-first forms fetch a token if there is none.
 */
import { isUnauthorised } from "../errors";
import { clientIn, type DeviceSlot, hasClient } from "./clients";
import { getUnAuthToken, storedDeviceToken } from "./deviceToken";
import { type HttpRequest, send } from "./http";
import { failWhileConcealing } from "./userForms";

/** Sends, and after HTTP 401 once more with another device token than the refused one. */
async function sendAsDevice(slot: DeviceSlot, request: HttpRequest): Promise<unknown> {
  const client = clientIn(slot);
  try {
    return await send(client, request);
  } catch (error) {
    if (!isUnauthorised(error)) throw error;
    // If the stored token is no longer the refused one, another request has renewed it meanwhile,
    // and no fetch is forced.
    await getUnAuthToken(slot, storedDeviceToken() === client.token);
    // Renewing has put a new client into the slot, so `client` is outdated here. A second 401 goes
    // to the caller.
    return send(clientIn(slot), request);
  }
}

export function unAuthGet(path: string): Promise<unknown> {
  return sendAsDevice("unAuthClient", { method: "GET", path });
}

export function unAuthPost(
  path: string,
  body: unknown = {},
  deadlineMs?: number,
): Promise<unknown> {
  return sendAsDevice("unAuthClient", { method: "POST", path, body, deadlineMs });
}

export function stickersGet(path: string): Promise<unknown> {
  return sendAsDevice("stickersClient", { method: "GET", path });
}

export async function ensureDeviceToken(): Promise<void> {
  // Looks for a client, not at its token's age: an outdated token is left to the repeat after a
  // 401.
  if (!hasClient("unAuthClient")) await getUnAuthToken();
}

export async function tokenFirstGet(path: string): Promise<unknown> {
  await ensureDeviceToken();
  return unAuthGet(path);
}

export async function tokenFirstPost(
  path: string,
  body?: unknown,
  deadlineMs?: number,
): Promise<unknown> {
  await ensureDeviceToken();
  return unAuthPost(path, body, deadlineMs);
}

// For people who can't sign in and have to prove that the account is theirs. Sends nothing while
// concealing, as `ownerPost`.

export async function strangerGet(path: string): Promise<unknown> {
  failWhileConcealing();
  return tokenFirstGet(path);
}

export async function strangerPost(path: string, body?: unknown): Promise<unknown> {
  failWhileConcealing();
  return tokenFirstPost(path, body);
}
