/*
 * Pins that versions compare as numbers, so 6.10.0 passes 6.2.7, and that missing pieces count 0.
 */
import { expect, it } from "vitest";
import { isVersionAtLeast } from "./version";

it.each([
  ["6.2.7", true],
  ["6.2.7.0", true],
  ["6.3", true],
  ["6.10.0", true],
  ["6.2.6", false],
  ["6.2", false],
  ["", false],
])("finds that %j reaches 6.2.7: %s", (version, reaches) => {
  expect(isVersionAtLeast(version, "6.2.7")).toBe(reaches);
});
