import type { BackgroundTimer } from "../../types";

/** A hidden page's own timers are throttled and a worker's aren't. A frozen page stops both. */
export function createBrowserBackgroundTimer(): BackgroundTimer {
  let worker: Worker | undefined;
  const stop = () => {
    worker?.terminate();
    worker = undefined;
  };
  return {
    start(tick, intervalMs) {
      stop();
      worker = new Worker(new URL("./backgroundTimer.worker.ts", import.meta.url), {
        type: "module",
      });
      worker.onmessage = () => tick();
      worker.postMessage(intervalMs);
    },
    stop,
  };
}
