import { readdirSync, readFileSync } from "node:fs";
import { faultsIn } from "./floors";

const sources = ["src", "server", "testing", "e2e", "bench", "soak", "scripts"]
  .flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: "utf8" }).map(
      (path) => `${folder}/${path.replaceAll("\\", "/")}`,
    ),
  )
  .filter((path) => /\.tsx?$/.test(path));

const faults = faultsIn(new Map(sources.map((path) => [path, readFileSync(path, "utf8")])));
for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exitCode = 1;
