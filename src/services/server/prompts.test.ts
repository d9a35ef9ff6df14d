/*
 * Checks what the user gets to see after server settings or a maintenance notice arrive. The cases
 * call the functions directly with hand-made input, while watchOutputs collects the screen moves
 * and modals to compare. The last table only checks how version strings turn into numbers.
 */
import { FRIEND, ME, withFreshDatabase } from "@testing/database";
import { watchOutputs } from "@testing/outputs";
import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { APP_BUILD } from "@/wire/version";
import { followMaintenanceNotice } from "./maintenance";
import { applyServerSettings } from "./settings";
import { getFloatedAppVersion } from "./versions";

withFreshDatabase();

const NEXT = String(Number(APP_BUILD) + 1);

// A build must exceed APP_BUILD to have an effect, so an equal one does nothing. Words parse to
// NaN, which becomes 0 and demands no update.
test.each([
  { required: APP_BUILD, optional: APP_BUILD, isStopped: false, isOffered: false },
  { required: NEXT, optional: APP_BUILD, isStopped: true, isOffered: false },
  { required: "1", optional: NEXT, isStopped: false, isOffered: true },
  { required: "soon", optional: "later", isStopped: false, isOffered: false },
])("the builds $required and $optional", async ({ required, optional, isStopped, isOffered }) => {
  const { moves } = await watchOutputs();
  // showOptionalUpdate only sets this flag and doesn't clear it, so an earlier row's true would
  // carry over.
  globalState.optionalUpdateAvailable = false;
  const settings = {
    YARVO_APP_VERSION_ANDROID: "1",
    YARVO_APP_VERSION_IOS: "1",
    PUSH_NOTIFICATION_CHANNEL: "default",
    LINK_ANDROID_BUILD: required,
    OPTIONAL_ANDROID_BUILD: optional,
  };
  applyServerSettings(
    Object.entries(settings).map(([itemKey, itemValue]) => ({ itemKey, itemValue })),
  );
  expect(moves).toEqual(isStopped ? [{ type: "reset", routeName: "UpdateScreen" }] : []);
  expect(globalState.optionalUpdateAvailable).toBe(isOffered);
});

// Minutes below zero mean that the maintenance has begun. With 30 minutes planned, -31 lies past
// its end, so in the second row 120 is announced although 5 had silenced 4.
test.each([
  ["GLOBAL", undefined, [120, 60, 9, 5, -1, -2, -31], [120, 9, -1, -2]],
  ["GLOBAL", undefined, [5, 4, -31, 120], [5, 120]],
  ["RESTRICTED", [ME], [-1], [-1]],
  ["RESTRICTED", [FRIEND], [-1], []],
  ["AVAILABLEFOR", [ME], [-1], []],
  ["AVAILABLEFOR", [FRIEND], [-1], [-1]],
  ["AVAILABLEFOR", undefined, [-1], []],
  ["OFF", undefined, [-1], []],
])(
  "maintenance %s for %j, checked at %j minutes to go, shows at %j",
  async (code, accessKey, checks, expected) => {
    const { modals } = await watchOutputs();
    // Popping tells whether this check raised a modal, and clears it for the next one.
    const shownAt = checks.filter((minutes) => {
      const time = Date.now() + minutes * 60_000;
      followMaintenanceNotice({
        statusCode: `MAINTENANCE_${code}`,
        time,
        mentainanceFor: 30,
        accessKey,
      });
      return modals.pop();
    });
    expect(shownAt).toEqual(expected);
  },
);

test("a maintenance is announced, though nobody looked in when the last one ended", async () => {
  const { modals } = await watchOutputs();
  const check = (statusCode: string) =>
    followMaintenanceNotice({ statusCode, time: Date.now() + 300_000, mentainanceFor: 30 });
  // The second GLOBAL is a repeat and stays silent; OFF ends that maintenance, so the last one
  // counts as new.
  for (const code of ["GLOBAL", "GLOBAL", "OFF", "GLOBAL"]) check(`MAINTENANCE_${code}`);
  expect(modals).toHaveLength(2);
});

test.each([
  ["5", 5],
  ["4.27.3", 4.273],
  ["6.09", 6.09],
  ["6.10", 6.1],
  ["1.2.", 1.2],
])("version %s reads as %d", (version, number) =>
  expect(getFloatedAppVersion(version)).toBe(number),
);
