import { expect, test } from "vitest";
import { runDevices } from "./run";

const { YARVO_SOAK_SEED, YARVO_SOAK_ROUNDS = 1 } = process.env;

// The short run that belongs to the tests. `npm run soak -- devices` makes it long, and talks.
test("the devices of an account hold the same once all are back", {
  timeout: 7_200_000,
}, async () => {
  const journal: string[] = [];
  const seed = Number(YARVO_SOAK_SEED ?? 3);
  const log = YARVO_SOAK_SEED ? console.log : (line: string) => void journal.push(line);
  const rounds = Number(YARVO_SOAK_ROUNDS);
  const faults = await runDevices({ seed, rounds, log });
  const again = `npm run soak -- devices ${seed} ${rounds}`;
  expect(faults, [...journal, `Again: ${again}`].join("\n")).toEqual([]);
});
