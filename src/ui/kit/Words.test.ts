import { startWorkMeter } from "@testing/stopwatch";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { Words } from "./Words";

test("a text of many long words is looked through as quickly as any other", () => {
  const text = `${"a".repeat(999)} `.repeat(90);
  const seconds = startWorkMeter();
  for (let drawn = 0; drawn < 100; drawn++) {
    const markup = renderToStaticMarkup(createElement(Words, { text }));
    expect(markup.replaceAll(/<\/?span[^>]*>/g, "")).toBe(text);
  }
  // A search that begins anew at each letter takes ten seconds and more.
  expect(seconds()).toBeLessThan(3);
});
