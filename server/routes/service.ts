import { z } from "zod";
import * as field from "../http/fields";
import { translateToEnglish } from "../outside/translation";
import { APP_SETTINGS } from "../seed/appSettings";
import { OFFICIAL_ACCOUNTS } from "../seed/officialAccounts";
import { dateText } from "../time";
import type { Workplace } from "./family";

export function serviceRoutes({ main, shared, root, settings, limiter }: Workplace): void {
  main.device("GET settings/values", field.nothing, () =>
    Object.entries(APP_SETTINGS).map(([itemKey, itemValue]) => ({ itemKey, itemValue })),
  );

  main.device("GET users/marketingnum", field.nothing, () => OFFICIAL_ACCOUNTS);

  main.user(
    "POST settings/translate",
    z.object({ text: field.text(20_000) }),
    async ({ text }, { account }) => {
      limiter.spend("translations", account);
      return JSON.stringify(await translateToEnglish(settings, text));
    },
  );

  root.open("GET maintenance/nmpg", field.nothing, () => {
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

  shared.user("POST tutorials", field.nothing, () => settings.tutorials);
}
