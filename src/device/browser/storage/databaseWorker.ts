import type { EngineFailure, EngineReply, SendToEngine } from "../../database/protocol";
import { isOfLine, onWorkerFailure } from "../workerFailures";

export type WorkerMessage = EngineReply | { fatal: EngineFailure };

interface DatabaseWorker {
  send: SendToEngine;
  end(): void;
}

let started: DatabaseWorker | undefined;

/** The page's only one. Its first script asks for it, long before the device is opened. */
export function databaseWorker(): DatabaseWorker {
  started ??= startDatabaseWorker();
  return started;
}

export const endDatabaseWorker = () => started?.end();

/**
 * Starts the engine's worker now if its files are on the phone, and otherwise at the first request:
 * fetching them would take the line from the first page. A worker that fails is replaced at the
 * next request.
 */
function startDatabaseWorker(): DatabaseWorker {
  const waiting: ((reply: EngineReply) => void)[] = [];
  let worker = navigator.serviceWorker?.controller ? spawn() : undefined;

  function spawn(): Worker {
    const spawned = new Worker(new URL("./database.worker.ts", import.meta.url), {
      type: "module",
    });
    function giveUp(failure: EngineFailure): void {
      // A worker may report its end twice, and by then another may be at work.
      if (worker !== spawned) return;
      spawned.terminate();
      worker = undefined;
      for (const resolve of waiting.splice(0)) resolve({ failure });
    }
    spawned.onmessage = ({ data }: MessageEvent<WorkerMessage>) =>
      "fatal" in data ? giveUp(data.fatal) : waiting.shift()?.(data);
    onWorkerFailure(spawned, (event) =>
      giveUp(
        isOfLine(event)
          ? { reason: "not-fetched", message: "The database engine didn't load." }
          : { reason: "storage", message: "The database engine stopped." },
      ),
    );
    return spawned;
  }

  return {
    send: (request) =>
      new Promise((resolve) => {
        worker ??= spawn();
        worker.postMessage(request);
        waiting.push(resolve);
      }),
    end: () => worker?.terminate(),
  };
}
