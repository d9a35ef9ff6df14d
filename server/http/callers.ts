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
  const [, basic = ""] = /^Basic (.+)$/.exec(headers.authorization ?? "") ?? [];
  const [accessKey = "", secretKey = ""] = Buffer.from(basic, "base64").toString().split(":");
  const sessionToken = String(headers[SESSION_TOKEN_HEADER]);
  return backupObjects.findSession({ accessKey, secretKey, sessionToken });
}

/** Requests without a token or session that we know all count as one sender, who is nobody. */
export const senderOf = (store: Store, request: Request): DeviceRef =>
  store.tokens.find(tokenOf(request)) ?? sessionOf(store, request) ?? { account: "", udid: "" };
