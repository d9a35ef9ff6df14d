/*
 * Passes files between two phones that run a probe in place of the app, and compares digests taken
 * on both sides. The steps share one pair of phones and one server folder, so the counts of media
 * files build on what came before.
 */
import { readdir, truncate } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openWorld } from "../harness";
import { leaveRoom, limitStorage } from "../steps/storage";

type Probe = typeof import("../probes/transfer.probe");

const MB = 1024 * 1024;

test("files pass through the workers byte for byte; a cut one and a full disk are said", async () => {
  const world = await openWorld({
    app: false,
    probe: new URL("../probes/transfer.probe.ts", import.meta.url),
  });
  const [phoneA, phoneB] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  const [ada, ben] = [phoneA.probe<Probe>(), phoneB.probe<Probe>()];
  const [adaNumber, benNumber] = await Promise.all([ada.signUp(), ben.signUp()]);
  await Promise.all([ada.addFriend(benNumber), ben.addFriend(adaNumber)]);
  const [large, small] = ["/cache/large", "/cache/small"];
  // One byte more than 20 MB, so that the file doesn't end on a whole megabyte.
  await ada.makeFile(large, 20 * MB + 1);
  await ada.makeFile(small, 1000);
  expect(await ada.sealOften(small, 100)).toBe(100);

  expect(await ada.send(benNumber, [small, large])).toMatchObject({ isSent: true });
  const { paths, stages } = await ben.receive(adaNumber);
  expect(await ben.digestsOf(paths)).toEqual(await ada.digestsOf([small, large]));
  expect(stages).toContain("decrypting");
  expect([await ada.countMediaFiles(), await ben.countMediaFiles()]).toEqual([2, 2]);

  const folder = join(world.server.dataFolder, "files");
  // The folder must be empty before the next sending, because the path below is joined from all
  // names in it and needs exactly one.
  await expect.poll(() => readdir(folder)).toEqual([]);
  await ada.send(benNumber, [large]);
  // 70 times 262,160 is 18,351,200 bytes, short of the 20,971,521 in the file.
  await truncate(join(folder, ...(await readdir(folder))), 70 * (MB / 4 + 16));
  expect((await ben.receive(adaNumber)).failure).toContain("damaged");
  expect(await ben.countMediaFiles()).toBe(3);

  await leaveRoom(phoneB, 8 * MB);
  await ada.send(benNumber, [large]);
  expect((await ben.receive(adaNumber)).failure).toContain("no room");
  expect(await ben.countMediaFiles()).toBe(3);
  await limitStorage(phoneB);
  // Nothing is sent again: the file that found no room is fetched a second time.
  const late = await ben.receive(adaNumber);
  expect(await ben.digestsOf(late.paths)).toEqual(await ada.digestsOf([large]));
});
