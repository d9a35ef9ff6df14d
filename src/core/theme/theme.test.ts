/*
 * Checks the theme tables for gaps and doubles, and the lookups with names and colours that may be
 * stored wrongly.
 */
import { expect, test } from "vitest";
import { globalState } from "../globalState";
import { avatarPictures } from "./avatarPictures";
import { bubbleColorList, getChatBubbleColorTheme } from "./bubbleThemes";
import { friendColorOf } from "./friendColors";
import { forTheme } from "./themeName";

test("each of the 111 avatars has an id and a picture of its own", () => {
  // `avatarPictures` leaves out an avatar whose file is missing, so the count falls short for a
  // lost picture as well as for a repeated id.
  expect(new Set(avatarPictures.map(({ avatarId }) => avatarId)).size).toBe(111);
  expect(new Set(avatarPictures.map(({ avatarPath }) => avatarPath)).size).toBe(111);
});

test("the first sender colour tells the bubble themes apart", () => {
  const firstStops = Object.values(bubbleColorList).map(({ sender }) => sender.bg[0]);
  expect(new Set(firstStops).size).toBe(firstStops.length);
});

// "constructor" is inherited by every plain object, so it would be found if the lookup didn't ask
// for own keys.
test.each(["", "original", "originalDark", "originalLight", "gone", "constructor"])(
  "the bubble theme %j is the default of the app's theme",
  (name) => {
    const expected = forTheme(globalState.theme, { dark: "originalDark", light: "originalLight" });
    expect(getChatBubbleColorTheme(name).sender.key).toBe(expected);
  },
);

// "#zzzzzz" fits the pattern's `\w` and is only turned away once its digits become `NaN`.
test.each([
  ['{"dark":"#A2FFB5","light":"#1A4EA8"}', "dark", "#a2ffb5"],
  [{ dark: "#A2FFB5", light: "#1A4EA8 " }, "light", "#1a4ea8"],
  [{ dark: "url(https://elsewhere.example/seen)" }, "dark", undefined],
  [{ dark: "#zzzzzz" }, "dark", undefined],
  [null, "light", undefined],
])("the stored colour %j in the %s theme is %s", (color, theme, expected) => {
  expect(friendColorOf(color, theme)).toBe(expected);
});
