/*
 * Fills a phone's history through a probe, with the app left out, then backs it up, loses
 * everything and restores it.
 */
import { expect, test } from "vitest";
import { openWorld } from "../harness";
import type * as BackupProbe from "../probes/backupStorage.probe";

const MESSAGES = 20_000;

test("a history leaves the browser in a file of its own and comes back from the server", async () => {
  const world = await openWorld({
    app: false,
    probe: new URL("../probes/backupStorage.probe.ts", import.meta.url),
  });
  const phone = (await world.phone("phone-a")).probe<typeof BackupProbe>();
  await phone.fill(MESSAGES);
  // Taken before the backup starts. The messages added while it runs aren't part of it, so the
  // restored history must equal this one.
  const before = await phone.history();
  const { key, added } = await phone.backUp();
  expect(key).toMatch(/\/atlas\.db$/);
  expect(added, "messages that were stored meanwhile").toBeGreaterThan(0);

  await phone.loseAll();
  expect(await phone.restore()).toMatchObject({ isRestored: true, why: "" });
  expect(await phone.history()).toEqual(before);
  expect(await phone.leftovers()).toEqual([]);
});
