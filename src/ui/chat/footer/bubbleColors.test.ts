/*
 * Checks that the accent ink of a footer card has a contrast of at least 4.5 with every colour
 * stop of its gradient, sent and received, in each listed theme. The two helpers compute the
 * contrast ratio of WCAG. Failing pairs are collected as text, so one run names them all.
 */
import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { bubbleColorList } from "@/core/theme/bubbleThemes";
import { getChatBgColor } from "@/services/chat/looks";
import { bubbleColorsOf } from "./bubbleColors";

/**
 * Needs the form `#rrggbb`; `#fff` would end in NaN. White gives 1, black 0.
 */
function luminance(hex: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const share = Number.parseInt(hex.slice(at, at + 2), 16) / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(one: string, other: string): number {
  // Sorted, so the order of the arguments doesn't matter: black and white give 1.05 / 0.05 = 21.
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

test("whoever is answered can be read above the field, in every chat theme", () => {
  const themes = Object.keys(bubbleColorList);
  const pale = themes.flatMap((theme) => {
    globalState.globalChatColors = theme;
    return [true, false].flatMap((isMine) => {
      const author = { user: "700000001", isMine };
      const ink = String(bubbleColorsOf(author)["--ink-accent"]);
      const isReadable = getChatBgColor(author).bg.every((stop) => contrast(ink, stop) >= 4.5);
      return isReadable ? [] : `${theme} ${isMine ? "sent" : "received"}: ${ink}`;
    });
  });
  expect(pale).toEqual([]);
});
