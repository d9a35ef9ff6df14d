/*
 * Checks what the watchers of the app's state, the network and somebody's attention make of events
 * and time. The browser's globals are replaced by plain event targets and fixed values, and fake
 * timers move the clock. The stubs have to be in place before a watcher is created, because it
 * reads them and adds its listeners right then.
 */
import { afterEach, expect, test, vi } from "vitest";
import { watchAppState, watchAttention, watchNetwork } from "./states";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test("a computer that sleeps with the page in view has left it, and since when", () => {
  vi.useFakeTimers({ now: 0 });
  // One target plays both window and document, so events sent to it reach the listeners of either.
  const page = Object.assign(new EventTarget(), { visibilityState: "visible" });
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("document", page);
  const appState = watchAppState();
  const told: unknown[] = [];
  appState.onChange((state) => told.push([state, appState.since()]));
  // The watcher looks every second, so no gap between two looks comes near the minute that counts
  // as sleep.
  vi.advanceTimersByTime(120_000);
  expect(told).toEqual([]);

  // This moves the clock without running timers, as sleep does. The next look finds a gap of
  // almost nine hours and dates the absence from the look before it, at 120,000.
  vi.setSystemTime(9 * 3_600_000);
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([
    ["background", 120_000],
    ["active", expect.any(Number)],
  ]);

  // A page that was hidden meanwhile has told that already.
  page.visibilityState = "hidden";
  page.dispatchEvent(new Event("visibilitychange"));
  vi.setSystemTime(18 * 3_600_000);
  page.visibilityState = "visible";
  page.dispatchEvent(new Event("visibilitychange"));
  vi.advanceTimersByTime(1000);
  // Two entries came from the sleep, one from hiding and one from coming back. Each change
  // restarts the measuring, so the look after the return sees one second and adds nothing.
  expect(told).toHaveLength(4);
});

test.each([
  ["nothing of its line", undefined, false],
  ["only its speed", { effectiveType: "4g" }, false],
  ["that it is mobile", { type: "cellular" }, true],
])("is the line known of a browser that tells %s?", (_, connection, isKnown) => {
  vi.stubGlobal("addEventListener", () => {});
  vi.stubGlobal("navigator", { onLine: true, connection });
  const network = watchNetwork();
  // Only `type` counts here; a speed alone doesn't tell whether the line is mobile.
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
  // The move starts the two minutes anew. Without it they would have run out at 120 seconds,
  // before the check at 160.
  happens("pointermove", { movementX: 1 });
  vi.advanceTimersByTime(100_000);
  expect(attention.current()).toBe(true);
  // A message has come, and the list scrolls beneath the mouse.
  happens("scroll");
  happens("pointermove", { movementX: 0 });
  // A call has come, and its screen takes the focus.
  happens("focusin");
  vi.advanceTimersByTime(30_000);
  // 130 seconds have passed since the mouse really moved. Neither the scrolling, the resting mouse
  // nor the focus moved by script has started the time anew.
  expect(attention.current()).toBe(false);
  happens("keydown");
  expect(attention.current()).toBe(true);

  // Another window is in front. On a phone that stands beside this one.
  hasFocus = false;
  happens("blur");
  happens("pointermove", { movementX: 1 });
  // On a computer the move is noted, but the window lacks the focus, so it doesn't count. A phone
  // counts as ahead without the focus.
  expect(attention.current()).toBe(isPhone);
  hasFocus = true;
  happens("focus");
  expect(attention.current()).toBe(true);
});
