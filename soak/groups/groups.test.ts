import { expect, test } from "vitest";
import { runGroup } from "./run";

const { YARVO_SOAK_SEED, YARVO_SOAK_PEOPLE = 5, YARVO_SOAK_ROUNDS = 6 } = process.env;

// The short run that belongs to the tests. `npm run soak -- groups` makes it long, and talks.
test("whoever is in a group reads all that is written meanwhile", {
  timeout: 7_200_000,
}, async () => {
  const journal: string[] = [];
  const seed = Number(YARVO_SOAK_SEED ?? 4);
  const log = YARVO_SOAK_SEED ? console.log : (line: string) => void journal.push(line);
  const size = { people: Number(YARVO_SOAK_PEOPLE), rounds: Number(YARVO_SOAK_ROUNDS) };
  const faults = await runGroup({ ...size, seed, log });
  const again = `npm run soak -- groups ${seed} ${size.rounds}`;
  expect(faults, [...journal, `Again: ${again}`].join("\n")).toEqual([]);
});
