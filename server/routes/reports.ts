import { z } from "zod";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { isDiskFull } from "../disk";
import * as field from "../http/fields";
import { optional } from "../http/fields";
import { networkOf } from "../security/address";
import type { Workplace } from "./family";

/** All that is kept of a message named in a log entry: its record also holds content and keys. */
const LOGGED_FIELDS = ["created", "type", "groupId", "conversationId", "user", "sender"];

/** A report that is too long is still worth its beginning. */
const clipped = (longest: number) => optional(z.string().transform((t) => t.slice(0, longest)));

const abuse = z.object({
  identifier: field.textOrNumber(),
  contentTitle: field.text(500),
  comments: optional(field.text(1000)),
});

const abuseReport = z.union([
  // Whoever isn't in the group doesn't know its creator.
  abuse.extend({
    module: z.literal("group"),
    groupId: field.textOrNumber(20).pipe(z.string().min(1)),
    quon: optional(field.userNumber),
  }),
  // Earlier releases name no group's id.
  abuse.extend({ module: z.enum(["message", "user", "group"]), quon: field.userNumber }),
]);

const logEntry = z.object({ logType: field.text(), message: clipped(1000), metaData: z.unknown() });

/** `message` is HTML from anybody: whatever shows it must escape it. */
const crashReport = z.object({
  message: clipped(20_000),
  stack: clipped(20_000),
  fatal: optional(field.flag),
});

export function reportRoutes({ main, shared, limiter, store }: Workplace): void {
  const { groups, reports } = store;
  main.user("POST users/reportcontent", abuseReport, (report, { account, address }) => {
    limiter.spend("abuseReports", account);
    limiter.spend("abuseReportsByAddress", address);
    const creator = "groupId" in report && groups.find(report.groupId)?.creator;
    reports.add("abuse", account, { ...report, ...(creator && { quon: creator }) });
  });

  shared.user(
    "POST addLog",
    logEntry,
    ({ metaData, ...entry }, { account }) => {
      limiter.spend("reports", `log ${account}`);
      const known = Object.entries(recordFrom(metaData))
        .filter(([name]) => LOGGED_FIELDS.includes(name))
        .map(([name, value]) => [name, textFrom(value).slice(0, 100)]);
      reports.add("clientLog", account, { ...entry, metaData: Object.fromEntries(known) });
    },
    { also: ["secondStep"] },
  );

  for (const source of ["jcrash", "ncrash"]) {
    shared.open(`POST crash/${source}`, crashReport, (report, { address }) => {
      limiter.spend("reportsByAddress", `crash ${address}`);
      // The app tries only once, so a refusal would save no report.
      if (isDiskFull(store)) return;
      reports.add("crash", null, { ...report, source }, networkOf(address));
    });
  }

  main.open(
    "POST settings/usercrash",
    z.object({ udid: field.deviceId }),
    (report, { address }) => {
      limiter.spend("reportsByAddress", `crash ${address}`);
      reports.add("databaseCrash", null, report, networkOf(address));
    },
  );

  main.device(
    "POST users/activity",
    z.object({ Activity: field.textOrNumber(100) }),
    ({ Activity }, { address }) => {
      limiter.spend("reportsByAddress", `activity ${address}`);
      reports.countActivity(Activity);
    },
  );
}
