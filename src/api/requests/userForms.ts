import { endOutsideDecoy, isConcealing, mayShowChats } from "@/core/appLock";
import { isHeldForPin } from "@/core/changedPin";
import { corvelService } from "@/core/corvel";
import { mayOpenWayIn } from "@/core/ownerHere";
import { ApiError, isRefused, isUnauthorised } from "../errors";
import {
  accountInRecord,
  assertStillCurrent,
  ownClientIn,
  type UserClient,
  type UserSlot,
} from "./clients";
import { type HttpRequest, send } from "./http";
import { reauthenticate } from "./userToken";

/**
 * Sends, and after HTTP 401 once more with a renewed token of the same account: a question always, and a change that
 * somebody has made in the open chats unless the PIN has changed.
 */
export async function sendRenewing(
  currentClient: () => UserClient,
  request: HttpRequest,
  isQuestion = request.method === "GET",
): Promise<unknown> {
  const client = currentClient();
  // Whoever signs out may always do so.
  const isPersons = !isQuestion && !client.endsSession && mayShowChats();
  try {
    return await send(client, request);
  } catch (error) {
    if (!isUnauthorised(error)) throw error;
    await reauthenticate(client).catch((cause) => {
      // If only the line broke, the session may well go on.
      const status = isRefused(cause) ? 401 : 0;
      throw new ApiError("not-renewed", "The token couldn't be renewed", { status, cause });
    });
    // With the new token came word of another PIN, and whoever has the chats open may know only the former one.
    if (isPersons && isHeldForPin()) {
      throw new ApiError("not-sent", "The PIN was changed on another device");
    }
    return send(currentClient(), request);
  }
}

/**
 * Rejects an answer that comes once its account has left. What follows it would else be done in the name of whoever has
 * signed in meanwhile.
 */
async function unlessLeft<Answer>(answer: Promise<Answer>): Promise<Answer> {
  const account = accountInRecord();
  try {
    return await answer;
  } finally {
    if (account) assertStillCurrent(account);
  }
}

/** By way of the `nodeClient` the phone also hears that it is to erase itself, whatever is open. */
function ask(slot: UserSlot, request: HttpRequest, isQuestion?: boolean): Promise<unknown> {
  const answer = unlessLeft(sendRenewing(() => ownClientIn(slot), request, isQuestion));
  return slot === "nodeClient" ? answer : endOutsideDecoy(answer);
}

function reader(slot: UserSlot) {
  return (path: string) => ask(slot, { method: "GET", path });
}

/** For a change that the server takes by GET. */
function changer(slot: UserSlot) {
  return (path: string) => ask(slot, { method: "GET", path }, false);
}

function writer(slot: UserSlot, method: "POST" | "PUT") {
  return (path: string, body: unknown = {}, deadlineMs?: number) =>
    ask(slot, { method, path, body, deadlineMs });
}

export const get = reader("apiClient");
export const changeByGet = changer("apiClient");
export const post = writer("apiClient", "POST");
export const put = writer("apiClient", "PUT");

/** Under the decoy or the reverse PIN, fails as a request would without a network. */
export function failWhileConcealing(): void {
  if (isConcealing() && accountInRecord()) throw new ApiError("network", "The request failed");
}

/** For requests that open a way into the account or close one. Sends nothing while concealing. */
export async function ownerPost(
  path: string,
  body?: unknown,
  deadlineMs?: number,
): Promise<unknown> {
  failWhileConcealing();
  return post(path, body, deadlineMs);
}

/**
 * The server opens a way into the account only for its password: whoever has stolen a token can't keep the account
 * with it. Sends the stored one, which proves only that this is the phone. So this is for what opens none.
 */
export const withStoredPassword = (body?: object) => ({
  ...body,
  /** Read at each sending: it may have changed by the time at which the token is renewed. */
  get CurrentPassword() {
    return corvelService.get().password;
  },
});

/**
 * Also tells for which PIN the phone has allowed this, which may have been long ago: another device may have changed
 * it since.
 */
export const withStoredPin = (body?: object) =>
  withStoredPassword({ ...body, CurrentPin: corvelService.get().pin });

/**
 * For whatever lets somebody into the account later. Whoever holds the open phone has to show that he is its owner:
 * by the PIN, for which `BehindPin` asks, or by the present password as it was typed.
 */
export function withProof(body?: object, typed?: string): object {
  if (typed !== undefined) return { ...body, CurrentPassword: typed };
  if (!mayOpenWayIn()) throw new Error("A way into the account needs its PIN");
  return withStoredPin(body);
}

export async function provenPost(path: string, body?: object, typed?: string): Promise<unknown> {
  failWhileConcealing();
  return post(path, withProof(body, typed));
}

export const nodejsGet = reader("nodeClient");
export const nodejsChangeByGet = changer("nodeClient");
export const nodejsPost = writer("nodeClient", "POST");
/** For a question that the server takes by POST. */
export const nodejsAsk = (path: string, body: unknown) =>
  ask("nodeClient", { method: "POST", path, body }, true);
export const friendsGet = reader("friendsClient");
export const friendsPost = writer("friendsClient", "POST");
export const backupPost = writer("backupClient", "POST");
