/*
 * Plays the packs against a map that serves as the disk, from record ids to lists of entries. Each
 * test opens that disk in the two steps of a start, writes back the packs that changed and
 * compares what lies there afterwards. Only what has been written outlives the next opening.
 */
import { expect, test } from "vitest";
import { createPacks, LATER, type Pack } from "./packs";

type Disk = Map<string, [string, string][]>;

/**
 * Makes new maps, so a change to a pack reaches the disk through `write` alone.
 */
const read = (disk: Disk, isLater: boolean): Pack[] =>
  [...disk]
    .filter(([id]) => id.startsWith(LATER) === isLater)
    .map(([id, entries]) => ({ id, entries: new Map(entries) }));

function shelfOf(name: string) {
  if (name.startsWith("setting/draft")) return "alone";
  return name.startsWith("setting/friend") ? "later" : "start";
}

/** As a start does, which may write before it has read everything. */
function open(disk: Disk) {
  const packs = createPacks(read(disk, false), shelfOf);
  packs.set("setting/start", "now");
  write(packs, disk);
  packs.takeLater(read(disk, true));
  return packs;
}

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
  // The single entry comes first here, so reading in the disk's order would end with `old`. The
  // larger pack is taken in first, and loses `setting/a` to the single one.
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
  write(open(disk), disk);
  expect(entriesOn(disk)).toEqual([
    ["setting/a", "new"],
    ["setting/b", "b"],
    ["setting/start", "now"],
  ]);
});

test("what has to lie alone is taken out of the packs of earlier releases", () => {
  const packOf = (place: string): [string, string][] => [
    [`setting/draft_1_${place}`, "words"],
    [`setting/draft_2_${place}`, "words"],
    [`setting/friend_${place}`, "known"],
  ];
  // The friend in the first pack also lies on the wrong shelf, while the second has only its
  // drafts to give away.
  const disk: Disk = new Map(["pack", `${LATER}pack`].map((id) => [id, packOf(id)]));
  const expected = entriesOn(disk);
  write(open(disk), disk);
  expect(entriesOn(disk)).toEqual([...expected, ["setting/start", "now"]].sort());
  const shared = [...disk.values()].filter((entries) => entries.length > 1).flat();
  expect(shared.filter(([name]) => shelfOf(name) === "alone")).toEqual([]);
});

test("thousands of single records become a few, and lose nothing to changes and failed writes", () => {
  const expected = new Map([["setting/start", "now"]]);
  for (let index = 0; index < 3000; index++) expected.set(`setting/friend_${index}`, `${index}`);
  for (let index = 0; index < 300; index++) expected.set(`credential/key_${index}`, `${index}`);
  const disk: Disk = new Map([...expected].map((entry, index) => [`old ${index}`, [entry]]));

  let packs = open(disk);
  for (let round = 0; round < 2000; round++) {
    // 7919 and 3100 share no factor, so 2000 rounds reach 2000 different names. Those from 3000 up
    // aren't on the disk at first.
    const name = `setting/friend_${(round * 7919) % 3100}`;
    const value = round % 5 === 0 ? undefined : `changed ${round}`;
    if (value === undefined) expected.delete(name);
    else expected.set(name, value);
    packs.set(name, value);
    packs.tidy();
    // A write that fails leaves the disk as it was, and its changes go along with the next.
    if (round % 3 === 0) continue;
    write(packs, disk);
    // Round 201, for one, never gets here, so the disk is compared only just after a write.
    // Opening it again drops all that the packs held in memory.
    if (round % 100 === 1) {
      expect(entriesOn(disk)).toEqual([...expected].sort());
      packs = open(disk);
    }
  }
  write(packs, disk);

  expect(entriesOn(disk)).toEqual([...expected].sort());
  // Each entry lies on its shelf, though an earlier release had put them all on one.
  const early = read(disk, false).flatMap(({ entries }) => [...entries.keys()]);
  expect(early.filter((name) => shelfOf(name) === "later")).toEqual([]);
  const records = [...disk.values()];
  const credentials = records.filter((entries) => entries.some(([name]) => !/^setting/.test(name)));
  expect(credentials.map((entries) => entries.length)).toEqual(Array(300).fill(1));
  // The 3000 friends would fill 94 packs of 32, and `tidy` lets up to 200 small ones stand beside
  // them.
  expect(records.length - credentials.length).toBeLessThan(400);
});
