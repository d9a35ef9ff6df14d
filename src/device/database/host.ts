import { DatabaseOpenError, isDiskFull } from "../errors";
import type { Connection } from "./connection";
import type { SqliteModule, Vfs } from "./module";
import { openKeyed } from "./openKeyed";
import { attach, exportPiece, importPiece, PASSING, type PlainFiles } from "./passing";
import { type EngineReply, type EngineRequest, packFailure, type SendToEngine } from "./protocol";
import { Shelf } from "./shelf";

export interface EngineStorage {
  sqlite: SqliteModule;
  vfs: Vfs;
  files: PlainFiles;
  /** Called before a request that may create files. */
  addSpareFiles?(): Promise<void>;
  /** Called after files may have been emptied. None is left to create another with. */
  letGo?(): Promise<void>;
}

const CREATES_FILES: ReadonlySet<EngineRequest["op"]> = new Set([
  "open",
  "openAhead",
  "copy",
  "copyTo",
  "attach",
  "importPiece",
]);

interface OpenDatabase {
  name: string;
  connection: Connection;
  /** The attached databases, by their schemas. */
  attached: Map<string, string>;
}

/** What is in it may leave no room for more, and has its own in the database's file. */
function emptyLog(connection: Connection): void {
  try {
    connection.execute({ sql: "PRAGMA wal_checkpoint" });
  } catch (error) {
    if (!isDiskFull(error)) throw error;
  }
}

/** Answers requests one at a time. A failure is a reply, never a rejection. */
export function createEngineHost(storage: EngineStorage): SendToEngine {
  storage.sqlite.vfs_register(storage.vfs, true);
  const shelf = new Shelf(storage.vfs);
  for (const name of PASSING) shelf.remove(name);
  const open = new Map<number, OpenDatabase>();
  let ahead: { name: string; key: string; connection: Connection } | undefined;
  let last: Promise<unknown> = Promise.resolve();
  /**
   * An emptied file was room enough, so it was the disk itself that was full, and not what the browser lets the app store.
   * After that Chromium may never come back from letting files go, and nothing would be gained by it.
   */
  let hasDiskBeenFull = false;

  function entryOf(id: number): OpenDatabase {
    const entry = open.get(id);
    if (!entry) throw new DatabaseOpenError("closed", "The database is closed.");
    return entry;
  }
  const connectionOf = (id: number) => entryOf(id).connection;

  function openAhead(name: string, key: string): void {
    // The engine would make the file that is missing, and hide that it was lost.
    if (ahead || open.size > 0 || !shelf.size(name)) return;
    ahead = { name, key, connection: openKeyed(storage, shelf.fileOf(name), key) };
  }

  function openedAhead(name: string, key: string): Connection | undefined {
    if (ahead?.name !== name || ahead.key !== key) return undefined;
    const { connection } = ahead;
    ahead = undefined;
    return connection;
  }

  /** The file systems don't lock, so nothing else keeps two writers off one file. */
  function closed(name: string): string {
    ahead?.connection.close();
    ahead = undefined;
    const inUse = [...open.values()].flatMap((entry) => [entry.name, ...entry.attached.values()]);
    if (inUse.includes(name)) {
      throw new DatabaseOpenError("storage", `${name} is open.`);
    }
    return name;
  }

  /** Has the browser count the emptied files as empty. */
  async function letGo(): Promise<void> {
    if (!hasDiskBeenFull) await storage.letGo?.();
  }

  async function transact(request: EngineRequest & { op: "transaction" }): Promise<EngineReply> {
    const { connection, statements } = request;
    const dispensable = [...request.dispensable];
    let isLogEmptied = false;
    let isEmptied = false;
    while (true) {
      try {
        const results = connectionOf(connection).transaction(statements);
        hasDiskBeenFull ||= isEmptied;
        return { results };
      } catch (error) {
        if (!isDiskFull(error)) throw error;
        if (!isLogEmptied) {
          emptyLog(connectionOf(connection));
          isLogEmptied = true;
          continue;
        }
        if (isEmptied) {
          await letGo();
          isEmptied = false;
          continue;
        }
        while (!isEmptied && dispensable.length > 0) {
          isEmptied = shelf.remove(closed(dispensable.shift() ?? ""));
        }
        if (!isEmptied) throw error;
      }
    }
  }

  function perform(request: EngineRequest): EngineReply | Promise<EngineReply> {
    switch (request.op) {
      case "execute":
        return { results: [connectionOf(request.connection).execute(request.statement)] };
      case "transaction":
        return transact(request);
      case "size":
        return { size: shelf.size(request.name) };
      case "open": {
        const connection =
          openedAhead(request.name, request.key) ??
          openKeyed(storage, shelf.fileOf(closed(request.name)), request.key);
        open.set(request.connection, { name: request.name, connection, attached: new Map() });
        return {};
      }
      case "openAhead":
        openAhead(request.name, request.key);
        return {};
      case "close":
        open.get(request.connection)?.connection.close();
        open.delete(request.connection);
        return {};
      case "attach": {
        const { connection, attached } = entryOf(request.connection);
        attach(connection, shelf.fileOf(closed(request.name)), request.schema, request.key);
        attached.set(request.schema, request.name);
        return {};
      }
      case "detach": {
        const { connection, attached } = entryOf(request.connection);
        connection.execute({ sql: `DETACH DATABASE ${request.schema}` });
        attached.delete(request.schema);
        return {};
      }
      case "exportPiece":
        closed(request.name);
        return exportPiece(shelf, storage.files, request).then((next) => ({ next }));
      case "importPiece":
        closed(request.name);
        return importPiece(shelf, storage.files, request).then((next) => ({ next }));
      case "copyTo":
        shelf.replace(closed(request.name), (file) => {
          connectionOf(request.connection).execute({ sql: "VACUUM INTO ?", params: [file] });
          shelf.requireRoom(request.spareBytes);
        });
        return {};
      case "copy":
        shelf.copy(request.from, closed(request.to));
        return {};
      case "remove":
        shelf.remove(closed(request.name));
        return {};
    }
  }

  async function prepareFilesFor(request: EngineRequest): Promise<void> {
    if (!CREATES_FILES.has(request.op)) return;
    try {
      await storage.addSpareFiles?.();
    } catch (error) {
      // A database that exists is opened all the same, or a full disk could never be cleared.
      if (request.op !== "open" || shelf.size(request.name) === undefined) throw error;
    }
  }

  async function answer(request: EngineRequest): Promise<EngineReply> {
    // A copy that fails has filled a file too.
    let emptiesFiles = request.op === "copy" || request.op === "copyTo";
    try {
      await prepareFilesFor(request);
      if (request.op === "remove") emptiesFiles = Boolean(shelf.size(request.name));
      return await perform(request);
    } catch (error) {
      return { failure: packFailure(error) };
    } finally {
      // An open database has its log. One that isn't open yet needs a file for its log, which a
      // full disk wouldn't give.
      if (emptiesFiles && open.size > 0) await letGo();
    }
  }

  return (request) => {
    const reply = last.then(() => answer(request));
    last = reply;
    return reply;
  };
}
