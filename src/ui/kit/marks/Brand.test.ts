/*
 * Renders `TradeMarkedQuon` to static markup and checks where the mark lands in three texts.
 */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { TradeMarkedQuon } from "./Brand";

test.each([
  ["Your Quon", "Your Quon™"],
  ["رقم Quon الخاص بك", "رقم Quon™ الخاص بك"],
  ["Trimite Quonul tău", "Trimite Quonul™ tău"],
])("the trade mark stands behind its word: %s", (text, marked) => {
  const markup = renderToStaticMarkup(createElement(TradeMarkedQuon, { text }));
  // The mark is a span of its own, so one character takes its place before comparing.
  expect(markup.replace(/<span.*<\/span>/, "™")).toBe(marked);
});
