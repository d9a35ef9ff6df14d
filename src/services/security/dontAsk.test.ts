import { ME, OTHER } from "@testing/database";
import { expect, test } from "vitest";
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
  globalState.currentUser = ME;
  expect(getDontAskChoice()).toBe(false);
});
