import { expect, onTestFinished } from "vitest";
import { createWorld, type World, type WorldOptions } from "./world";

export type { Phone } from "./phone";
export { BLANK_PATH } from "./site";
export type { World, WorldOptions } from "./world";

/**
 * A built app and a server for the running test. When the test ends, a console error on any phone
 * fails it, and a failed test leaves a picture of every screen in `.artifacts/screenshots`.
 */
export async function openWorld(options: WorldOptions = {}): Promise<World> {
  const world = await createWorld({ quickStart: true, ...options });
  onTestFinished(async ({ task }) => {
    const errors = world.phones.flatMap((phone) => phone.errors);
    if (task.result?.state === "fail" || errors.length > 0) {
      await Promise.allSettled(
        world.phones.map((phone) => phone.screenshot(`failed ${task.name}`)),
      );
    }
    await world.close();
    expect(errors, "errors in the phones' consoles").toEqual([]);
  });
  return world;
}
