/** Whom a request names as its sender. What he may do is for its route to find out. */
import type { IncomingHttpHeaders } from "node:http";
import { SESSION_TOKEN_HEADER } from "@/wire/objects";
import type { Store } from "../store";
import type { DeviceRef } from "../store/devices";

interface Request {
  headers: IncomingHttpHeaders;
}

export function tokenOf({ headers }: Request): string {
  const direct = headers["x-access-token"];
  if (typeof direct === "string" && direct) return direct;
  return headers.authorization?.replace(/^Bearer /i, "") ?? "";
}

/** For the objects of a backup. */
export function sessionOf({ backupObjects }: Store, { headers }: Request): DeviceRef | null {
  const [, basic] = /^Basic (.+)$/.exec(headers.authorization ?? "") ?? [];
  if (!basic) return null;
  const [accessKey = "", secretKey = ""] = Buffer.from(basic, "base64").toString().split(":");
  const sessionToken = String(headers[SESSION_TOKEN_HEADER]);
  return backupObjects.findSession({ accessKey, secretKey, sessionToken });
}

const NOBODY: DeviceRef = { account: "", udid: "" };
/** Each request is asked about several times. */
const senders = new WeakMap<Request, DeviceRef>();

/**
 * With whom a request shares what there is. All without a token or session that we know count as one sender, who is
 * nobody, and so do all while the database fails: their routes say so.
 */
export function senderOf(store: Store, request: Request): DeviceRef {
  const known = senders.get(request);
  if (known) return known;
  let sender = NOBODY;
  try {
    sender = store.tokens.find(tokenOf(request)) ?? sessionOf(store, request) ?? NOBODY;
  } catch {}
  senders.set(request, sender);
  return sender;
}
