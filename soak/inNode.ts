import { spawn } from "node:child_process";

/** These runs need the test runner, by which one process holds several phones. */
export const IN_NODE = ["groups", "devices"] as const;

/** Gives the runner's exit code. */
export function soakInNode(
  kind: (typeof IN_NODE)[number],
  seed: number,
  rounds: number,
): Promise<number> {
  const env = {
    ...process.env,
    YARVO_SOAK_SEED: String(seed),
    YARVO_SOAK_PEOPLE: "8",
    YARVO_SOAK_ROUNDS: String(rounds),
  };
  const folder = `soak/${kind}`;
  const runner = ["vitest", "run", "--project", "unit", folder, "--disable-console-intercept"];
  const run = spawn("npx", runner, { env, stdio: "inherit" });
  return new Promise((resolve, reject) => {
    run.on("error", reject);
    run.on("exit", (code) => resolve(code ?? 1));
  });
}
