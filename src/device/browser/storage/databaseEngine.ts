import { createEngineHost } from "../../database/host";
import { loadSqlite, withCode } from "../../database/module";
import { type EngineRequest, packFailure, type SendToEngine } from "../../database/protocol";
import { DatabaseOpenError } from "../../errors";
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

async function openPool(): Promise<JoiningPool> {
  // A lock held by the page would be free before this worker has let go of the files.
  await holdLock("yarvo-database", HANDOVER_MS);
  const pool = new JoiningPool(POOL_FOLDER);
  await pool.isReady();
  return pool;
}

function asFetchError(error: unknown): never {
  // The browser's word for a line that broke, and for another answer than the file.
  if (!(error instanceof TypeError)) throw error;
  throw new DatabaseOpenError("not-fetched", "The database engine didn't load.");
}

async function start(code: Promise<WebAssembly.Module>): Promise<SendToEngine> {
  const loading = code.catch(asFetchError).then(withCode).then(loadSqlite);
  const [sqlite, vfs] = await Promise.all([loading, openPool()]);
  vfs.serve(sqlite);
  return createEngineHost({
    sqlite,
    vfs,
    files: plainFiles,
    addSpareFiles: () => vfs.addSpareFiles(),
    letGo: () => vfs.letGo(),
  });
}

/** Resolves with what answers the page's requests. Where the engine can't start, the page has been told why. */
export async function startEngine(code: Promise<WebAssembly.Module>) {
  const send = await start(code).catch((error: unknown) =>
    post({ fatal: packFailure(asOpenError(error)) }),
  );
  return async (request: EngineRequest) => {
    if (send) post(await send(request));
  };
}
