import { DatabaseOpenError, SqlError, SqlErrorCode } from "../errors";
import type { Connection } from "./connection";
import type { SqliteModule, Vfs } from "./module";
import { openKeyed } from "./openKeyed";
import { type EngineReply, type EngineRequest, packFailure, type SendToEngine } from "./protocol";
import { Shelf } from "./shelf";

export interface EngineStorage {
  sqlite: SqliteModule;
  vfs: Vfs;
  /** Called before a request that may create files. */
  makeRoom?(): Promise<void>;
}

const CREATES_FILES: ReadonlySet<EngineRequest["op"]> = new Set(["open", "copy", "copyTo"]);

/** Answers requests one at a time. A failure is a reply, never a rejection. */
export function createEngineHost(storage: EngineStorage): SendToEngine {
  storage.sqlite.vfs_register(storage.vfs, true);
  const shelf = new Shelf(storage.vfs);
  const open = new Map<number, { name: string; connection: Connection }>();
  let last: Promise<unknown> = Promise.resolve();

  function connectionOf(id: number): Connection {
    const entry = open.get(id);
    if (!entry) throw new SqlError(SqlErrorCode.other, "the database is closed");
    return entry.connection;
  }

  /** The file systems don't lock, so nothing else keeps two writers off one file. */
  function closed(name: string): string {
    if ([...open.values()].some((entry) => entry.name === name)) {
      throw new DatabaseOpenError("storage", `${name} is open.`);
    }
    return name;
  }

  function perform(request: EngineRequest): EngineReply {
    switch (request.op) {
      case "execute":
        return { results: [connectionOf(request.connection).execute(request.statement)] };
      case "transaction":
        return { results: connectionOf(request.connection).transaction(request.statements) };
      case "size":
        return { size: shelf.size(request.name) };
      case "open": {
        const connection = openKeyed(storage, shelf.fileOf(closed(request.name)), request.key);
        open.set(request.connection, { name: request.name, connection });
        return {};
      }
      case "close":
        open.get(request.connection)?.connection.close();
        open.delete(request.connection);
        return {};
      case "copyTo":
        shelf.replace(closed(request.name), (file) =>
          connectionOf(request.connection).execute({ sql: "VACUUM INTO ?", params: [file] }),
        );
        return {};
      case "copy":
        shelf.copy(request.from, closed(request.to));
        return {};
      case "remove":
        shelf.remove(closed(request.name));
        return {};
    }
  }

  async function answer(request: EngineRequest): Promise<EngineReply> {
    try {
      if (CREATES_FILES.has(request.op)) await storage.makeRoom?.();
      return perform(request);
    } catch (error) {
      return { failure: packFailure(error) };
    }
  }

  return (request) => {
    const reply = last.then(() => answer(request));
    last = reply;
    return reply;
  };
}
