/*
 * Checks how a click's detail and pointer type together tell a pointer from a key or screen
 * reader.
 */
import type { MouseEvent } from "react";
import { expect, test } from "vitest";
import { isByPointer } from "./byPointer";

test.each([
  ["a finger", 1, "touch", true],
  ["a mouse in an older browser", 1, undefined, true],
  ["a key", 0, "", false],
  ["a screen reader in Firefox", 1, "", false],
])("a click by %s", (_, detail, pointerType, expected) => {
  // Leaves the property out altogether, as an older browser does.
  const nativeEvent = pointerType === undefined ? {} : { pointerType };
  expect(isByPointer({ detail, nativeEvent } as MouseEvent)).toBe(expected);
});
