import * as z from "zod/mini";
import { withDeadline } from "@/core/async/deadline";
import { tolerate } from "@/core/debugLog";
import { textShape } from "@/wire/socket/shapes";
import { clientIn, heartBeatClient } from "../requests/clients";
import { tokenFirstGet, tokenFirstPost } from "../requests/deviceForms";
import { exchange, httpError, send } from "../requests/http";
import { accepted, reply } from "../requests/reply";

const numberOrText = z.union([z.number(), z.string()]);

const maintenanceNotice = z.object({
  statusCode: z.string(),
  /** Minutes. */
  mentainanceFor: z.nullish(numberOrText),
  mentainanceTime: z.nullish(numberOrText),
  time: z.nullish(numberOrText),
  /** The user numbers that a restricted notice names. */
  accessKey: z.nullish(z.array(z.string())),
  /** When it answered. Older servers don't say. */
  serverTime: z.optional(z.number()),
});
export type MaintenanceNotice = z.infer<typeof maintenanceNotice>;

const settingValues = z.array(z.object({ itemKey: z.string(), itemValue: textShape }));
const officialAccounts = z.array(z.object({ userNumber: z.string(), name: z.string() }));

/** Only 200 counts: a captive portal or a proxy may answer with any other success. */
export async function checkHeartBeat(): Promise<void> {
  const { status } = await exchange(heartBeatClient(), { method: "GET", path: "" });
  if (status !== 200) throw httpError(status);
}

export async function maintenanceGet(path: string): Promise<unknown> {
  return send(clientIn("maintenanceClient"), { method: "GET", path });
}

export const getNewMaintenanceStatus = () =>
  reply(maintenanceGet("maintenance/nmpg"), maintenanceNotice);

/**
 * Rejects unless the server itself answers. The heartbeat's answer may be any page, and where a network wants a sign-in of
 * its own, each request gets one.
 */
export async function findServer(): Promise<void> {
  await getNewMaintenanceStatus();
}

/** Whether it answers within that time. */
export function isServerThere(ms: number): Promise<boolean> {
  const answer = withDeadline(findServer(), ms, "A sign of the server");
  return tolerate(
    "Looking for the server",
    answer.then(() => true),
    false,
  );
}

export const getSettings = () => reply(tokenFirstGet("Settings/values"), settingValues);

export const getMarketingNumDetail = () =>
  reply(tokenFirstGet("users/marketingnum"), officialAccounts);

export const screenActivity = (Activity: string | number) =>
  accepted(tokenFirstPost("users/activity", { Activity }));
