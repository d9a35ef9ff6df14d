import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { ApiError, isUnauthorised } from "../errors";
import { accountInRecord, ownClientIn, type UserClient, type UserSlot } from "./clients";
import { type HttpRequest, send } from "./http";
import { reauthenticate } from "./userToken";

/** Sends, and after HTTP 401 once more with a renewed token of the same account. */
export async function sendRenewing(
  currentClient: () => UserClient,
  request: HttpRequest,
): Promise<unknown> {
  const client = currentClient();
  try {
    return await send(client, request);
  } catch (error) {
    if (!isUnauthorised(error)) throw error;
    await reauthenticate(client).catch((cause) => {
      throw new ApiError("not-renewed", "The token couldn't be renewed", { status: 401, cause });
    });
    return send(currentClient(), request);
  }
}

function reader(slot: UserSlot) {
  return (path: string) => sendRenewing(() => ownClientIn(slot), { method: "GET", path });
}

function writer(slot: UserSlot, method: "POST" | "PUT") {
  return (path: string, body: unknown = {}) =>
    sendRenewing(() => ownClientIn(slot), { method, path, body });
}

export const get = reader("apiClient");
export const post = writer("apiClient", "POST");
export const put = writer("apiClient", "PUT");

/** Under the decoy or the reverse PIN, fails as a request would without a network. */
export function failWhileConcealing(): void {
  if (isConcealing() && accountInRecord()) throw new ApiError("network", "The request failed");
}

/** For requests that open a way into the account or close one. Sends nothing while concealing. */
export async function ownerPost(path: string, body?: unknown): Promise<unknown> {
  failWhileConcealing();
  return post(path, body);
}

/**
 * For requests that the server takes only with the account's password: whoever has stolen a token
 * can't keep the account with it. Sends the stored password, unless one was typed.
 */
export const withPassword = (body?: object, typed = corvelService.get().password) => ({
  ...body,
  CurrentPassword: typed,
});

export function provenPost(path: string, body?: object, typed?: string): Promise<unknown> {
  return ownerPost(path, withPassword(body, typed));
}

export const nodejsGet = reader("nodeClient");
export const nodejsPost = writer("nodeClient", "POST");
export const friendsGet = reader("friendsClient");
export const friendsPost = writer("friendsClient", "POST");
export const backupPost = writer("backupClient", "POST");
