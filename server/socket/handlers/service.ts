/*
 * Answers small requests that concern the caller's own account: its media session, its list of
 * calls, and what its app reports. Reports are charged to the limiter before anything is stored.
 */
import { z } from "zod";
import { EScoketEvents } from "@/wire/enums";
import * as field from "../../http/fields";
import { mediaSession } from "../connecting/configuration";
import type { Hub } from "../hub";
import { type Router, WHILE_LEAVING } from "../line/router";

const LONGEST_LOG_LINE = 1000;

export function serviceHandlers(router: Router, { store, limiter }: Hub): void {
  router.on(EScoketEvents.CHECK_SESSION_TOKEN_EXPIRY, z.unknown(), mediaSession);

  router.on(
    "deleteMissedCalls",
    z.unknown(),
    (_, { account }) => store.calls.removeMissed(account),
    WHILE_LEAVING,
  );

  router.on(
    EScoketEvents.DELETE_CALLS,
    z.object({ ids: z.array(field.text()).max(1000) }),
    ({ ids }, { account }) => {
      // At most 1000 ids get this far, and each is removed under the caller's account only.
      for (const id of ids) store.calls.remove(account, id);
    },
    WHILE_LEAVING,
  );

  router.on("addLogs", z.string(), (text, { account }) => {
    limiter.spend("reports", `log ${account}`);
    // A longer text is cut to its first 1000 characters, not refused.
    store.reports.add("clientLog", account, { message: text.slice(0, LONGEST_LOG_LINE) });
  });

  router.on(
    EScoketEvents.UI_LAYOUT_EVENT,
    z.object({ id: field.textOrNumber(50), event: field.text(50) }),
    ({ id, event }, { account }) => {
      limiter.spend("reports", `layout ${account}`);
      // The account is charged but not named in the count: id 7 with event "open" counts as
      // "layout 7 open".
      store.reports.countActivity(`layout ${id} ${event}`);
    },
  );
}
