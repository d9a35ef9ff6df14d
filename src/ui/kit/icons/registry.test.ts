/*
 * Searches the raw sprites for the id of every drawing, plain and duotone, as `Icon` would
 * reference it.
 */
import { expect, test } from "vitest";
import sprite from "@/assets/art/icons.svg?raw";
import duotoneSprite from "@/assets/art/icons-duotone.svg?raw";
import firstSprite from "@/assets/art/icons-first.svg?raw";
import { DRAWINGS, duotoneOf, isFirstSeen } from "./registry";

test("the sprites hold every icon (if not: npx tsx scripts/make/icons.ts)", () => {
  const missing = Object.values(DRAWINGS).filter(
    (drawing) =>
      !(isFirstSeen(drawing) ? firstSprite : sprite).includes(`id="${drawing}"`) ||
      !duotoneSprite.includes(`id="${duotoneOf(drawing)}"`),
  );
  // Comparing lists makes a failure name the missing drawings.
  expect(missing).toEqual([]);
});
