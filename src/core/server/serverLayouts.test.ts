/*
 * Feeds payloads to `applyServerLayouts` and reads one slot back through `getServerLayout`, on a
 * fresh in-memory device for each test. The slot starts out with "old", so the id shown afterwards
 * tells whether a payload replaced, cleared or left it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { applyServerLayouts, dismissLayout, getServerLayout } from "./serverLayouts";

const layout = (id: string) => ({ slot: "chat_header", id, version: 2, root: { type: "banner" } });
const shownId = () => getServerLayout("chat_header")?.id;

beforeEach(() => {
  installDevice(createMemoryDevice());
  applyServerLayouts(layout("old"));
});
afterEach(() => vi.useRealTimers());

// Undefined means that the slot was cleared, which takes null or an empty object. "old" means that
// the payload was passed over.
test.each<[string, unknown, string | undefined]>([
  ["a wrapped layout", [{ payload: JSON.stringify(layout("new")) }], "new"],
  ["a map with a foreign slot", { chat_header: layout("new"), elsewhere: layout("x") }, "new"],
  ["an empty entry", { chat_header: {} }, undefined],
  ["a null entry", { chat_header: null }, undefined],
  ["another slot's layout", { ...layout("new"), slot: "group_header" }, "old"],
  ["a newer format", { ...layout("new"), version: 3 }, "old"],
  ["a root without a type", { ...layout("new"), root: {} }, "old"],
  ["no JSON", "{bad", "old"],
])("after %s the slot shows what it should", (_, payload, id) => {
  applyServerLayouts(payload);
  expect(shownId()).toBe(id);
});

test("a screen is handed the same object until the layout changes", () => {
  expect(getServerLayout("chat_header")).toBe(getServerLayout("chat_header"));
});

test("a dismissal lasts its days, or for ever, even when the layout is sent again", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  dismissLayout("old", 1);
  // Dismissals go by id, so this one is kept before such a layout has come.
  dismissLayout("new");
  expect(shownId()).toBeUndefined();
  // Exactly one day on, the end is no longer later than now, so "old" shows again.
  vi.setSystemTime(Date.now() + 86_400_000);
  expect(shownId()).toBe("old");
  applyServerLayouts(layout("new"));
  expect(shownId()).toBeUndefined();
});
