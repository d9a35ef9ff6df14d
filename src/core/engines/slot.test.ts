/*
 * Checks how a slot behaves before, during and after its engine loads, using plain arrays and
 * strings as engines.
 */
import { expect, test, vi } from "vitest";
import { createEngineSlot } from "./slot";

test("without an engine nothing is asked, and whoever needs one is told so", async () => {
  const slot = createEngineSlot<string[]>("test");
  expect(await slot.ask((engine) => engine.length)).toBeUndefined();
  await expect(slot.load()).rejects.toThrow("There is no test engine");
});

test("an engine loads once, at its first call, and hears its calls in order", async () => {
  const slot = createEngineSlot<string[]>("test");
  const load = vi.fn(async (): Promise<string[]> => []);
  slot.install(load);
  expect(slot.ifLoaded()).toBeUndefined();
  expect(load).not.toHaveBeenCalled();

  // Nobody awaits this call. It starts the load, and the `ask` after it shares that same promise,
  // so "first" is pushed before "second".
  slot.tell("The first", (heard) => heard.push("first"));
  await slot.ask((heard) => heard.push("second"));
  expect(slot.ifLoaded()).toEqual(["first", "second"]);
  expect(load).toHaveBeenCalledOnce();
});

test("an engine that couldn't be fetched is fetched again", async () => {
  const slot = createEngineSlot<string>("test");
  // The failed attempt must not be remembered, or the second `load` would reject as well.
  slot.install(vi.fn().mockRejectedValueOnce(new TypeError("Offline")).mockResolvedValue("here"));
  await expect(slot.load()).rejects.toThrow("did not load");
  expect(await slot.load()).toBe("here");
});
