import { expect, test } from "vitest";
import { createPacks, type Pack } from "./packs";

type Disk = Map<string, [string, string][]>;

const readAll = (disk: Disk): Pack[] =>
  [...disk].map(([id, entries]) => ({ id, entries: new Map(entries) }));

/** What the next start reads. An entry that lies in two records would show. */
const entriesOn = (disk: Disk) => [...disk.values()].flat().sort();

/** As the store does, in one transaction. */
function write({ changed }: ReturnType<typeof createPacks>, disk: Disk): void {
  for (const { id, entries } of changed) {
    if (entries.size === 0) disk.delete(id);
    else disk.set(id, [...entries]);
  }
  changed.clear();
}

test("what an earlier release has written by itself since replaces what is in a pack", () => {
  const disk: Disk = new Map([
    ["since", [["setting/a", "new"]]],
    [
      "pack",
      [
        ["setting/a", "old"],
        ["setting/b", "b"],
      ],
    ],
  ]);
  write(createPacks(readAll(disk)), disk);
  expect(entriesOn(disk)).toEqual([
    ["setting/a", "new"],
    ["setting/b", "b"],
  ]);
});

test("thousands of single records become a few, and lose nothing to changes and failed writes", () => {
  const expected = new Map<string, string>();
  for (let index = 0; index < 3000; index++) expected.set(`setting/friend_${index}`, `${index}`);
  for (let index = 0; index < 300; index++) expected.set(`credential/key_${index}`, `${index}`);
  const disk: Disk = new Map([...expected].map((entry, index) => [`old ${index}`, [entry]]));

  let packs = createPacks(readAll(disk));
  for (let round = 0; round < 2000; round++) {
    const name = `setting/friend_${(round * 7919) % 3100}`;
    const value = round % 5 === 0 ? undefined : `changed ${round}`;
    if (value === undefined) expected.delete(name);
    else expected.set(name, value);
    packs.set(name, value);
    packs.tidy();
    // A write that fails leaves the disk as it was, and its changes go along with the next.
    if (round % 3 === 0) continue;
    write(packs, disk);
    if (round % 100 === 1) {
      expect(entriesOn(disk)).toEqual([...expected].sort());
      packs = createPacks(readAll(disk));
    }
  }
  write(packs, disk);

  expect(entriesOn(disk)).toEqual([...expected].sort());
  const records = [...disk.values()];
  const credentials = records.filter((entries) => entries.some(([name]) => !/^setting/.test(name)));
  expect(credentials.map((entries) => entries.length)).toEqual(Array(300).fill(1));
  expect(records.length - credentials.length).toBeLessThan(400);
});
