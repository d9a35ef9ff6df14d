/*
 * Pins down what listeners of a channel can count on: which events reach them, what happens when
 * the list changes in mid-emission, and that one failing listener doesn't silence the others.
 */
import { takeFaults } from "@testing/faults";
import { expect, test, vi } from "vitest";
import { EListners } from "./channels";
import { channel, emitLocalEvent, listenLocalEvent, removeLocalEvent } from "./events";

test("a listener hears its own channel from when it joins until it leaves", () => {
  const numbers = channel<number>("numbers");
  const heard: string[] = [];
  emitLocalEvent(numbers, 0);
  const first = listenLocalEvent(numbers, (n) => heard.push(`first ${n}`));
  listenLocalEvent(numbers, (n) => heard.push(`second ${n}`));
  emitLocalEvent(numbers, 1);
  emitLocalEvent(channel<number>("others"), 2);
  // The repeated removal must do nothing; in particular it mustn't take the second listener away.
  removeLocalEvent(first);
  removeLocalEvent(first);
  emitLocalEvent(numbers, 3);
  expect(heard).toEqual(["first 1", "second 1", "second 3"]);
});

test("joining or leaving during an emission neither loops nor calls a closed screen", () => {
  const ping = channel("ping");
  const [joined, left] = [vi.fn(), vi.fn()];
  listenLocalEvent(ping, () => {
    listenLocalEvent(ping, joined);
    // `leaving` is declared below, but is read only once the emission runs. Its listener joined
    // later, so it is still waiting its turn when it is removed.
    removeLocalEvent(leaving);
  });
  const leaving = listenLocalEvent(ping, left);
  emitLocalEvent(ping);
  expect(joined).not.toHaveBeenCalled();
  expect(left).not.toHaveBeenCalled();
});

test("a listener that throws stops nobody, and its error still surfaces", () => {
  const fragile = channel("fragile");
  const next = vi.fn();
  listenLocalEvent(fragile, () => {
    throw new Error("broken screen");
  });
  listenLocalEvent(fragile, next);
  emitLocalEvent(fragile);
  expect(next).toHaveBeenCalledOnce();
  expect(takeFaults()).toEqual([new Error("broken screen")]);
});

test("no two named channels are the same channel", () => {
  const names = Object.values(EListners);
  // `indexOf` finds the first match, so a repeated value is listed from its second place on.
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([]);
});
