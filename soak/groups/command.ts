import { spawn } from "node:child_process";

/** The run needs the test runner, by which one process holds several phones. Gives its exit code. */
export function soakGroup(seed: number, rounds: number): Promise<number> {
  const env = {
    ...process.env,
    YARVO_SOAK_SEED: String(seed),
    YARVO_SOAK_PEOPLE: "8",
    YARVO_SOAK_ROUNDS: String(rounds),
  };
  const runner = [
    "vitest",
    "run",
    "--project",
    "unit",
    "soak/groups",
    "--disable-console-intercept",
  ];
  const run = spawn("npx", runner, { env, stdio: "inherit" });
  return new Promise((resolve, reject) => {
    run.on("error", reject);
    run.on("exit", (code) => resolve(code ?? 1));
  });
}
