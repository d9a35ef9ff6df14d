/*
 * Sets access lists on `globalState` and checks whom they admit, with ME as the account that asks.
 */
import { FRIEND, ME, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { globalState } from "../globalState";
import type { FeatureAccessList } from "../state/featureLists";
import { isAwsRestricted } from "../uncalled";
import { corvelService } from ".";
import { checkFeatureAccess } from "./featureAccess";

withFreshDatabase();

// An empty or missing list admits nobody, and a string of numbers separated by commas counts as a
// list.
test.each<[FeatureAccessList | undefined, boolean]>([
  ["global", true],
  ["off", false],
  ["", false],
  [undefined, false],
  [[FRIEND, ME], true],
  [[FRIEND], false],
  [`${FRIEND},${ME}`, true],
])("a feature whose list is %j is on: %s", (list, isOn) => {
  globalState.specialAccessReaction = list;
  expect(checkFeatureAccess("Reaction")).toBe(isOn);
});

test("a feature without a list of its own follows the general one", () => {
  // `viewOnce` has a list of its own, which is unset here, so being on the general list doesn't
  // switch it on.
  globalState.specialAccessNumbers = [ME];
  expect(["groupNotes", "viewOnce"].map(checkFeatureAccess)).toEqual([true, false]);
});

test.each<[FeatureAccessList, FeatureAccessList, boolean]>([
  [[ME], "off", true],
  ["global", "off", false],
  ["off", "global", true],
  ["off", ["ae"], true],
  [[FRIEND], ["de"], false],
])(
  "transfers with people %j and countries %j are restricted: %s",
  async (people, countries, is) => {
    // The country is stored as "AE" and listed as "ae", so the match must ignore case. Either list
    // is enough to restrict.
    await corvelService.set({ userNumber: ME, countryCode: "AE" });
    globalState.specialAccessAwsRestriction = people;
    globalState.specialAccessAwsCountryRestriction = countries;
    expect(isAwsRestricted()).toBe(is);
  },
);
