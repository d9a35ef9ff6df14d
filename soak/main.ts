// npm run soak [-- <seed> <faults>]
import { randomInt } from "node:crypto";
import { soak } from "./run";

const [seed = randomInt(1_000_000), faults = 30] = process.argv.slice(2).map(Number);
if (!Number.isInteger(seed) || !Number.isInteger(faults) || faults < 1) {
  console.error("Give two whole numbers: npm run soak -- <seed> <faults>");
  process.exit(2);
}

console.log(`Seed ${seed}, ${faults} faults.`);
const found = await soak({ seed, faults, log: console.log });
if (found.length > 0) {
  console.error(`\n${found.join("\n\n")}\n\nAgain: npm run soak -- ${seed} ${faults}`);
  process.exitCode = 1;
} else {
  console.log("\nThe phones hold what they should.");
}
