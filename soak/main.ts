// npm run soak [-- [groups | devices] <seed> <faults or rounds>]
// npm run soak -- attack <minutes>
import { randomInt } from "node:crypto";
import { soakUnderAttack } from "./attack/run";
import { IN_NODE, soakInNode } from "./inNode";
import { soak } from "./run";

const given = process.argv.slice(2);
if (given[0] === "attack") {
  // Without a number of minutes it runs for 60. The exit below keeps this word from being read as
  // a seed.
  const isHeld = await soakUnderAttack(Number(given[1] ?? 60), console.log);
  process.exit(isHeld ? 0 : 1);
}
const kind = IN_NODE.find((name) => name === given[0]);
/**
 * "groups 7 20" gives a kind, seed 7 and length 20, while "7 20" gives the same numbers without a
 * kind. Defaults fill in for missing arguments only: a word becomes NaN, which the next check
 * refuses.
 */
const [seed = randomInt(1_000_000), length = 30] = given.slice(kind ? 1 : 0).map(Number);
if (!Number.isInteger(seed) || !Number.isInteger(length) || length < 1) {
  console.error("Give two whole numbers: npm run soak -- <seed> <faults>");
  process.exit(2);
}

if (kind) {
  console.log(`Seed ${seed}, ${length} rounds.`);
  process.exitCode = await soakInNode(kind, seed, length);
} else {
  console.log(`Seed ${seed}, ${length} faults.`);
  const found = await soak({ seed, faults: length, log: console.log });
  if (found.length > 0) {
    console.error(`\n${found.join("\n\n")}\n\nAgain: npm run soak -- ${seed} ${length}`);
    process.exitCode = 1;
  } else console.log("\nThe phones hold what they should.");
}
