/*
 * Checks the draft functions on plain values, without rendering the screen. The drafts all start
 * from opened, a dark draft without a wallpaper. The tests can share it because the functions
 * return new objects and leave their argument as it was.
 */
import { expect, test } from "vitest";
import { solidWallpaper } from "@/services/wallpapers/descriptor";
import {
  draftOf,
  looksIn,
  offeredColors,
  reverted,
  type ThemeDraft,
  withColors,
  withDimmer,
  withTheme,
  withWallpaper,
} from "./draft";

const OPENING = { wallpaper: null, colors: "originalDark" };
/**
 * What the slider reports at position 150 when it is 300 wide.
 */
const DIMMER = { opacity: 0.5, thumbPosition: 150 };
const SAND = solidWallpaper("#e9c46a");
const opened = draftOf(OPENING, "dark");

// Each row holds a name, a draft made by one or more changes and the fields that it must have.
test.each<[string, ThemeDraft, Partial<ThemeDraft>]>([
  [
    "the standard colours follow the theme",
    withTheme(opened, "light", "dark"),
    { colors: "originalLight", theme: "light", isChanged: true },
  ],
  [
    "chosen colours stay",
    withTheme(withColors(opened, "ocean", OPENING), "light", "dark"),
    { colors: "ocean", theme: "light" },
  ],
  [
    "going back to the stored colours is no change",
    withColors(withColors(opened, "ocean", OPENING), "originalDark", OPENING),
    { isChanged: false },
  ],
  [
    "a reset drops wallpaper, dimmer and colours",
    reverted(withDimmer(withWallpaper(opened, SAND), DIMMER), null, "dark"),
    { ...OPENING, dimmer: { opacity: 0, thumbPosition: 0 }, isChanged: true },
  ],
])("%s", (_, draft, expected) => {
  // Fields that a row doesn't list go unchecked: the first row says nothing of wallpaper or
  // dimmer.
  expect(draft).toMatchObject(expected);
});

test("a new wallpaper is saved with the dimmer as it stands", () => {
  const dimmed = withDimmer(opened, DIMMER);
  // Without a wallpaper there is nothing to carry the dimmer, so it is left out of the looks.
  expect(looksIn(dimmed).wallpaper).toBeNull();
  expect(looksIn(withWallpaper(dimmed, SAND)).wallpaper).toEqual({ ...SAND, ...DIMMER });
  // The dimmer of an untouched draft stands at 0 and is written over whatever opacity the
  // wallpaper brings.
  expect(looksIn(withWallpaper(opened, SAND)).wallpaper?.opacity).toBe(0);
});

test("only the standard colours of the shown theme are offered", () => {
  const keys = offeredColors(withTheme(opened, "light", "dark")).map(({ key }) => key);
  // Relies on the order of bubbleColorList: with originalDark filtered out, originalLight must be
  // the first one left.
  expect(keys[0]).toBe("originalLight");
  expect(keys).not.toContain("originalDark");
});
