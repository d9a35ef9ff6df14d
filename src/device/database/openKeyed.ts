import { SQLITE_CORRUPT, SQLITE_NOTADB } from "@journeyapps/wa-sqlite/src/sqlite-constants.js";
import { DatabaseOpenError } from "../errors";
import { Connection } from "./connection";
import { EngineError } from "./failures";
import type { SqliteModule, Vfs } from "./module";

/** Every page read from the file has to be deciphered, so a roomy cache pays. */
const CACHE_KIB = 16 * 1024;
const LOG_LIMIT_BYTES = 4 * 1024 * 1024;

/** The engine accepts any key, and with an empty one writes plain text. */
export function requireRawKey(key: string): void {
  if (!/^[0-9a-f]{64}$/i.test(key)) {
    throw new DatabaseOpenError("malformed-key", "The database key must be 64 hex digits.");
  }
}

export function openKeyed(
  { sqlite, vfs }: { sqlite: SqliteModule; vfs: Vfs },
  file: string,
  key: string,
): Connection {
  requireRawKey(key);
  let connection: Connection | undefined;
  try {
    // Without this prefix nothing is encrypted.
    connection = new Connection(sqlite, file, `multipleciphers-${vfs.name}`);
    configure(connection, key);
    return connection;
  } catch (error) {
    connection?.close();
    if (!(error instanceof EngineError)) throw error;
    const unreadable = error.result === SQLITE_NOTADB || error.result === SQLITE_CORRUPT;
    throw new DatabaseOpenError(unreadable ? "unreadable" : "storage", error.message);
  }
}

/** The order matters: the first three come before any read, which is where a wrong key fails. */
function configure(connection: Connection, key: string): void {
  const pragma = (text: string) => connection.execute({ sql: `PRAGMA ${text}` }).values[0];
  pragma(`key='raw:${key}'`);
  // The file systems have no shared memory, which a log needs under any other lock.
  pragma("locking_mode=exclusive");
  // Temporary files are not encrypted.
  pragma("temp_store=MEMORY");
  connection.execute({ sql: "SELECT count(*) FROM sqlite_schema" });

  // A rollback journal and page encryption don't survive a kill together, so not even the change
  // of mode, which writes a single page, may use one.
  if (pragma("journal_mode") !== "wal") pragma("journal_mode=OFF");
  if (pragma("journal_mode=WAL") !== "wal") {
    throw new DatabaseOpenError("storage", "The database could not start its log.");
  }
  pragma("synchronous=FULL");
  pragma("secure_delete=ON");
  pragma(`cache_size=-${CACHE_KIB}`);
  pragma(`journal_size_limit=${LOG_LIMIT_BYTES}`);
}
