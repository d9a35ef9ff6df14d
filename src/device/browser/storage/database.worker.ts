// Only asks for what the engine is made of, all at once. A browser keeps the compiled code of what a worker
// loads by `import()`, and compiles the worker's own script and its plain imports anew at each start.
import wasmUrl from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite.wasm?url";
import type { EngineRequest } from "../../database/protocol";
import { raiseFailures } from "../workerFailures";
import type { WorkerMessage } from "./databaseWorker";

raiseFailures();
const code = WebAssembly.compileStreaming(fetch(wasmUrl));
// The engine says so when it comes to it.
code.catch(() => {});

/** The line broke as the engine was being fetched. The page's next request fetches it anew, by another worker. */
function tellMissing(error: unknown) {
  const message = "The database engine didn't load.";
  console.warn(message, error);
  const told: WorkerMessage = { fatal: { reason: "not-fetched", message } };
  postMessage(told);
  return () => {};
}
const answering = import("./databaseEngine").then(
  (engine) => engine.startEngine(code),
  tellMissing,
);

addEventListener("message", async ({ data }: MessageEvent<EngineRequest>) => {
  const answer = await answering;
  await answer(data);
});
