/*
 * Checks that a failed start can be tried again and that simultaneous calls share one start. The
 * engines, lock and overlays are mocked.
 */
import { expect, test, vi } from "vitest";
import { device } from "@/device";
import { startEngines } from "./engines";
import { loadEngines } from "./loadEngines";

vi.mock("./engines", () => ({ startEngines: vi.fn(), overlays: null }));
vi.mock("./lock", () => ({ wireLock() {}, pinLock: null }));
vi.mock("./RootApp", () => ({ lateOverlays: { set() {} }, lockOverlay: { set() {} } }));

test("a start whose settings couldn't be read goes on at the next try", async () => {
  const reading = vi.spyOn(device.settings, "whenComplete");
  reading.mockRejectedValueOnce(new Error("The connection was lost"));
  await expect(loadEngines()).rejects.toThrow("lost");
  // Both calls get the same promise, and the failed try never reached `startEngines`, which makes
  // one call in all.
  await Promise.all([loadEngines(), loadEngines()]);
  expect(startEngines).toHaveBeenCalledOnce();
});
