/*
 * Follows the choices on the permission page through a warning and a refusal, checking which rows
 * stay, which are switched off and which are asked for.
 */
import { expect, test } from "vitest";
import { firstChoices, needsWarning, switched, toAskFor, warnedOf } from "./permissionChoices";

test("a permission that is left off earns one notice, and isn't asked for", () => {
  const choices = switched(firstChoices(["camera", "microphone"]), "microphone", true);
  expect(needsWarning(choices)).toBe(true);

  // Only the camera is still off, so it is the one that stays; the microphone was switched on and
  // leaves the page.
  const warned = warnedOf(choices, choices.switchedOff);
  expect(warned.shown).toEqual(["camera"]);
  expect(needsWarning(warned)).toBe(false);
  expect(toAskFor(warned)).toEqual(["microphone", "notifications"]);
});

test("a refused camera comes back switched off, and notifications keep their row and switch", () => {
  const choices = switched(firstChoices(["notifications"]), "notifications", true);
  expect(needsWarning(firstChoices(["notifications"]))).toBe(false);

  // Notifications aren't essential, so naming them here as lacking doesn't switch them off.
  const refused = warnedOf(choices, ["camera", "notifications"]);
  expect(refused.shown).toEqual(["camera", "notifications"]);
  expect(toAskFor(refused)).toEqual(["microphone", "notifications"]);
});
