// Only asks for what the engine is made of, all at once. A browser keeps the compiled code of what a worker
// loads by `import()`, and compiles the worker's own script and its plain imports anew at each start.
import wasmUrl from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite.wasm?url";
import type { EngineRequest } from "../../database/protocol";
import { raiseFailures } from "../workerFailures";

raiseFailures();
const code = WebAssembly.compileStreaming(fetch(wasmUrl));
// The engine says so when it comes to it.
code.catch(() => {});
const answering = import("./databaseEngine").then((engine) => engine.startEngine(code));

addEventListener("message", async ({ data }: MessageEvent<EngineRequest>) => {
  const answer = await answering;
  await answer(data);
});
