/*
 * Runs the soak once, with seed 1 and as many faults as the list has entries, and passes only if
 * it finds nothing.
 */
import { expect, test } from "vitest";
import { FAULTS } from "../../soak/faults";
import { soak } from "../../soak/run";
import { TEXT_TRAFFIC } from "../../soak/traffic";

test("nothing is lost, doubled or brought back by one fault of every kind", async () => {
  const journal: string[] = [];
  const found = await soak({
    seed: 1,
    faults: FAULTS.length,
    traffic: TEXT_TRAFFIC,
    log: (line) => journal.push(line),
  });
  // The journal is the message of the assertion, so it's shown when something was found.
  expect(found, journal.join("\n")).toEqual([]);
});
