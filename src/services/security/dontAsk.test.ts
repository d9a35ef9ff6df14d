/*
 * Checks that the don't-ask choice and its hours are kept by account, with the value shared by all
 * as the fallback.
 */
import { ME, OTHER } from "@testing/database";
import { expect, test } from "vitest";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { getDontAskChoice, setDontAskChoice } from "./dontAsk";

test("nobody chooses by an account of his own that another one's PIN leaves the phone open", () => {
  // As an earlier release has kept it for all.
  prefs.isPinDisabledByMe.set(false);
  globalState.currentUser = OTHER;
  expect(getDontAskChoice()).toBe(false);
  setDontAskChoice(true);
  expect(getDontAskChoice()).toBe(true);
  // Still the shared false: the true above was stored under OTHER alone.
  globalState.currentUser = ME;
  expect(getDontAskChoice()).toBe(false);

  prefs.disablePinDuration.set(24);
  prefs.DONT_ASK_HOURS.of(OTHER).set(168);
  const minutesFor = (userNumber: string) => {
    corvelService.merge({ userNumber });
    return globalState.disablePinDuration;
  };
  // OTHER's own 168 hours give 10080 minutes; ME has none stored and falls back to the shared 24,
  // so 1440.
  expect([OTHER, ME].map(minutesFor)).toEqual([168 * 60, 24 * 60]);
});
