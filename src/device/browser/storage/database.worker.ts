import wasmUrl from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite.wasm?url";
import { createEngineHost } from "../../database/host";
import { loadSqlite } from "../../database/module";
import { type EngineRequest, packFailure, type SendToEngine } from "../../database/protocol";
import { raiseFailures } from "../workerFailures";
import type { WorkerMessage } from "./databaseWorker";
import { JoiningPool } from "./joiningPool";
import { asOpenError, holdLock } from "./ownership";
import { plainFiles } from "./plainFiles";

/** Beside the folder of the app's files, so that no path leads here. */
const POOL_FOLDER = "databases";
/** The page already owns the device: this only waits for the last page's worker to be torn down. */
const HANDOVER_MS = 15_000;

/** Bytes are handed over: copied, they would stay in memory on both sides. */
function post(message: WorkerMessage): void {
  const results = "results" in message ? (message.results ?? []) : [];
  const bytes = results.flatMap(({ values }) => values.filter((it) => it instanceof Uint8Array));
  postMessage(message, { transfer: bytes.map(({ buffer }) => buffer) });
}

async function start(): Promise<SendToEngine> {
  const [sqlite] = await Promise.all([
    loadSqlite({ locateFile: () => wasmUrl }),
    // A lock held by the page would be free before this worker has let go of the files.
    holdLock("yarvo-database", HANDOVER_MS),
  ]);
  const vfs = new JoiningPool(POOL_FOLDER, sqlite);
  await vfs.isReady();
  return createEngineHost({
    sqlite,
    vfs,
    files: plainFiles,
    makeRoom: () => vfs.makeRoom(),
    letGo: () => vfs.letGo(),
  });
}

raiseFailures();
const started = start().catch((error: unknown) => post({ fatal: packFailure(asOpenError(error)) }));

addEventListener("message", async ({ data }: MessageEvent<EngineRequest>) => {
  const send = await started;
  if (send) post(await send(data));
});
