/*
 * Runs onceUnused on fake timers, with a bare EventTarget as the page.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { onceUnused } from "./onceUnused";

test("the controls of a call go so long after their last use, and not while one has the focus", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const page = new EventTarget();
  const hide = vi.fn();
  let isFocused = true;
  onceUnused(page, 10_000, () => isFocused, hide);

  vi.advanceTimersByTime(19_000);
  isFocused = false;
  // At 10 s the focus renewed the wait until 20 s. This press at 19 s moves the end to 29 s, so
  // nothing happens at 28 s.
  page.dispatchEvent(new Event("pointerdown"));
  vi.advanceTimersByTime(9000);
  expect(hide).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(hide).toHaveBeenCalledOnce();
});
