// npm run soak [-- [groups] <seed> <faults or rounds>]
import { randomInt } from "node:crypto";
import { soakGroup } from "./groups/command";
import { soak } from "./run";

const given = process.argv.slice(2);
const isGroup = given[0] === "groups";
const [seed = randomInt(1_000_000), length = 30] = given.slice(isGroup ? 1 : 0).map(Number);
if (!Number.isInteger(seed) || !Number.isInteger(length) || length < 1) {
  console.error("Give two whole numbers: npm run soak -- <seed> <faults>");
  process.exit(2);
}

if (isGroup) {
  console.log(`Seed ${seed}, ${length} rounds.`);
  process.exitCode = await soakGroup(seed, length);
} else {
  console.log(`Seed ${seed}, ${length} faults.`);
  const found = await soak({ seed, faults: length, log: console.log });
  if (found.length > 0) {
    console.error(`\n${found.join("\n\n")}\n\nAgain: npm run soak -- ${seed} ${length}`);
    process.exitCode = 1;
  } else console.log("\nThe phones hold what they should.");
}
