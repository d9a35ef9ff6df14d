/*
 * Registers the routes that tell clients about the server itself, on the four routers it is
 * handed. Settings, official accounts, maintenance and tutorials are answered from configuration
 * and constants. Translation goes out to another service, and the health check tests the disk. The
 * only state kept between requests is the time of the last disk proof.
 */
import { z } from "zod";
import { isDiskFull } from "../disk";
import * as field from "../http/fields";
import { translateToEnglish } from "../outside/translation";
import { refuse } from "../refusal";
import { APP_SETTINGS } from "../seed/appSettings";
import { OFFICIAL_ACCOUNTS } from "../seed/officialAccounts";
import { dateText, SECOND } from "../time";
import type { Workplace } from "./family";

/** Each proof waits for the disk, and anybody may ask. */
const PROVEN_FOR = 10 * SECOND;

export function serviceRoutes({
  main,
  shared,
  root,
  settings,
  store,
  limiter,
  underWay,
}: Workplace): void {
  main.device("GET settings/values", field.nothing, () => {
    // The computed entries come last, so they win over a constant of the same name.
    const values = {
      ...APP_SETTINGS,
      SUPPORT_EMAIL: settings.supportEmail ?? "",
      HAS_TUTORIALS: String(settings.tutorials.length > 0),
      HAS_TRANSLATOR: String(Boolean(settings.translateUrl)),
    };
    return Object.entries(values).map(([itemKey, itemValue]) => ({ itemKey, itemValue }));
  });

  main.device("GET users/marketingnum", field.nothing, () => OFFICIAL_ACCOUNTS);

  main.user(
    "POST settings/translate",
    z.object({ text: field.text(20_000) }),
    async ({ text }, { account }) => {
      // Only its members are offered this, and each question may cost the operator money.
      if (!settings.supportTeam.includes(account)) refuse("not_allowed");
      // Spent before the call and never given back, so a translation that fails counts too.
      limiter.spend("translations", account);
      return JSON.stringify(await translateToEnglish(settings, text, underWay.stopping));
    },
  );

  root.open("GET maintenance/nmpg", field.nothing, () => {
    // Its presence alone decides the status, even while startsAt still lies ahead.
    const { maintenance } = settings;
    return {
      statusCode: maintenance ? "MAINTENANCE_GLOBAL" : "MAINTENANCE_OFF",
      time: maintenance?.startsAt ?? 0,
      mentainanceTime: dateText(maintenance?.startsAt ?? null),
      mentainanceFor: maintenance?.minutes ?? 0,
      accessKey: [],
      serverTime: Date.now(),
    };
  });

  /** For the operator's watch. Whatever keeps phones from being served makes it fail. */
  let provenAt = Number.NEGATIVE_INFINITY;
  root.open("GET health", field.nothing, () => {
    // Minus infinity makes the first request prove the disk. After a proof at second 5, requests
    // before second 15 return at once. A failure leaves provenAt as it was, so the next request
    // tries again.
    if (performance.now() - provenAt < PROVEN_FOR) return;
    if (isDiskFull(store)) throw new Error("The disk is almost full");
    store.proveWritable();
    provenAt = performance.now();
  });

  shared.user("POST tutorials", field.nothing, () => settings.tutorials);
}
