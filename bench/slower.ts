import { Worker } from "node:worker_threads";

/** Long enough that waking the browser's hundred threads costs little, and shorter than anything that is timed. */
const RUN_MS = 4;

/** A thread of its own, which the benchmark's own work can't hold up. Its stops follow what has really run. */
const LOOP = `
  const { workerData: { group, times, ended } } = require("node:worker_threads");
  while (Atomics.load(ended, 0) === 0) {
    const started = performance.now();
    process.kill(-group, "SIGCONT");
    Atomics.wait(ended, 0, 0, ${RUN_MS});
    process.kill(-group, "SIGSTOP");
    Atomics.wait(ended, 0, 0, (performance.now() - started) * (times - 1));
  }
  process.kill(-group, "SIGCONT");
`;

/**
 * Makes every thread of a browser so many times slower, its database and its compositor included, by
 * letting the processes of the group run for a part of the time. The returned function ends that.
 */
export function slowDown(group: number, times: number): () => Promise<void> {
  const ended = new Int32Array(new SharedArrayBuffer(4));
  const loop = new Worker(LOOP, { eval: true, workerData: { group, times, ended } });
  const exited = new Promise<void>((resolve, reject) => {
    loop.once("exit", () => resolve());
    loop.once("error", reject);
  });
  return () => {
    Atomics.store(ended, 0, 1);
    Atomics.notify(ended, 0);
    return exited;
  };
}
