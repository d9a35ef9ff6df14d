import { afterEach, expect, test, vi } from "vitest";
import { watchAttention, watchNetwork } from "./states";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test.each([
  ["nothing of its line", undefined, false],
  ["only its speed", { effectiveType: "4g" }, false],
  ["that it is mobile", { type: "cellular" }, true],
])("is the line known of a browser that tells %s?", (_, connection, isKnown) => {
  vi.stubGlobal("addEventListener", () => {});
  vi.stubGlobal("navigator", { onLine: true, connection });
  const network = watchNetwork();
  expect(network.knowsLine()).toBe(isKnown);
  // Otherwise such a browser would never upload a file.
  expect(network.state()).toMatchObject({ type: isKnown ? "cellular" : "wifi" });
});

test.each([
  ["computer", false],
  ["phone", true],
])("somebody is at a %s until he has left it alone for minutes", (_, isPhone) => {
  vi.useFakeTimers();
  const page = new EventTarget();
  let hasFocus = true;
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("document", Object.assign(page, { hasFocus: () => hasFocus }));
  vi.stubGlobal("matchMedia", () => ({ matches: isPhone }));
  const happens = (event: string, fields = {}) =>
    page.dispatchEvent(Object.assign(new Event(event), fields));

  const attention = watchAttention();
  vi.advanceTimersByTime(60_000);
  happens("pointermove", { movementX: 1 });
  vi.advanceTimersByTime(100_000);
  expect(attention.current()).toBe(true);
  // A message has come, and the list scrolls beneath the mouse.
  happens("scroll");
  happens("pointermove", { movementX: 0 });
  // A call has come, and its screen takes the focus.
  happens("focusin");
  vi.advanceTimersByTime(30_000);
  expect(attention.current()).toBe(false);
  happens("keydown");
  expect(attention.current()).toBe(true);

  // Another window is in front. On a phone that stands beside this one.
  hasFocus = false;
  happens("blur");
  happens("pointermove", { movementX: 1 });
  expect(attention.current()).toBe(isPhone);
  hasFocus = true;
  happens("focus");
  expect(attention.current()).toBe(true);
});
