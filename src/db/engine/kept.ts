/**
 * What the phone's settings had no room for: see `core/prefs/assured.ts`. Whatever is kept here has a count, which the settings
 * are given too. Once they can be stored, they hold it with all the rest, and what is kept here is outdated.
 */
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { numberFrom, textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { NO_USER } from "./account";
import { deleteRows, findRow, insertRow } from "./execute";

const ROW = { settingFor: NO_USER, settingName: "keptSettings" };

const forget = () => deleteRows("settings", ROW);

export const keptSettings = {
  async read(take: (key: string, value: string) => void): Promise<void> {
    const row = await findRow("settings", ROW);
    if (!row) return;
    const { count, settings } = recordFrom(row.settingValue);
    if (numberFrom(count) <= prefs.KEPT_COUNT.get()) {
      return inBackground("Forgetting outdated settings", forget());
    }
    // In one turn with the values: stored without them, it would say that they are there.
    prefs.KEPT_COUNT.set(numberFrom(count));
    for (const [key, value] of Object.entries(recordFrom(settings))) take(key, textFrom(value));
  },

  async write(settings: Readonly<Record<string, string>>): Promise<void> {
    const count = prefs.KEPT_COUNT.get() + 1;
    prefs.KEPT_COUNT.set(count);
    const settingValue = JSON.stringify({ count, settings });
    const row = { ...ROW, settingValue, settingValueType: "object", dateAdded: undefined };
    await (Object.keys(settings).length > 0
      ? insertRow("settings", row, { onConflict: "replace" })
      : forget());
  },
};
