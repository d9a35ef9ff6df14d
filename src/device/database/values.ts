/** Passes values between JavaScript and the memory of the database engine. */
import {
  SQLITE_BLOB,
  SQLITE_NOMEM,
  SQLITE_NULL,
  SQLITE_TEXT,
} from "@journeyapps/wa-sqlite/src/sqlite-constants.js";
import { bytesToUtf8, utf8ToBytes } from "@/wire/bytes";
import { SqlError, SqlErrorCode } from "../errors";
import type { SqlParam, SqlValue } from "../types";
import { EngineError } from "./failures";
import type { SqliteModule } from "./module";

const HALF = 2 ** 32;
const SHORT_TEXT = 4096;
const MOST_BYTES_PER_UNIT = 3;
const WRITTEN_BY_HAND = 64;
const LAST_ASCII = 127;

const encoder = new TextEncoder();

/** Answers with the number of bytes. A few plain letters are written sooner than the encoder is called. */
function writeText(heap: Uint8Array, start: number, text: string): number {
  let at = 0;
  if (text.length <= WRITTEN_BY_HAND) {
    for (; at < text.length; at++) {
      const unit = text.charCodeAt(at);
      if (unit > LAST_ASCII) break;
      heap[start + at] = unit;
    }
  }
  if (at === text.length) return at;
  const end = start + text.length * MOST_BYTES_PER_UNIT;
  return encoder.encodeInto(text, heap.subarray(start, end)).written;
}

function reserve(sqlite: SqliteModule, bytes: number): number {
  const pointer = sqlite._sqlite3_malloc(bytes);
  if (!pointer) throw new EngineError(SQLITE_NOMEM, "out of memory");
  return pointer;
}

/** Copies bytes into the engine's heap, with a NUL after them. The caller frees them. */
export function allocate(sqlite: SqliteModule, bytes: Uint8Array): number {
  const pointer = reserve(sqlite, bytes.length + 1);
  sqlite.HEAPU8.set(bytes, pointer);
  sqlite.HEAPU8[pointer + bytes.length] = 0;
  return pointer;
}

export function readPointer(sqlite: SqliteModule, address: number): number {
  return (sqlite.HEAP32[address >>> 2] ?? 0) >>> 0;
}

export function lastInsertId(sqlite: SqliteModule, db: number): number {
  const low = sqlite._sqlite3_last_insert_rowid(db) >>> 0;
  return sqlite.getTempRet0() * HALF + low;
}

/** Answers with the engine's result code. */
export function bind(sqlite: SqliteModule, statement: number, at: number, param: SqlParam): number {
  const value = typeof param === "boolean" ? Number(param) : param;
  if (value === null || value === undefined) return sqlite._sqlite3_bind_null(statement, at);
  if (typeof value === "number") {
    // Bound as a double, a time in milliseconds would reach a text column as "1700000000000.0".
    return Number.isSafeInteger(value)
      ? sqlite._sqlite3_bind_int64(statement, at, value | 0, Math.floor(value / HALF))
      : sqlite._sqlite3_bind_double(statement, at, value);
  }
  const free = sqlite._getSqliteFree();
  if (typeof value === "string" && value.length <= SHORT_TEXT) {
    // Straight into the heap: a buffer for each of a row's many short texts costs more than the row.
    const text = reserve(sqlite, value.length * MOST_BYTES_PER_UNIT + 1);
    const written = writeText(sqlite.HEAPU8, text, value);
    return sqlite._sqlite3_bind_text(statement, at, text, written, free);
  }
  if (typeof value === "string") {
    const text = utf8ToBytes(value);
    return sqlite._sqlite3_bind_text(statement, at, allocate(sqlite, text), text.length, free);
  }
  if (value instanceof Uint8Array) {
    return sqlite._sqlite3_bind_blob(statement, at, allocate(sqlite, value), value.length, free);
  }
  throw new SqlError(SqlErrorCode.statement, `parameter ${at} is not a text, a number or bytes`);
}

export function readColumn(sqlite: SqliteModule, statement: number, column: number): SqlValue {
  const type = sqlite._sqlite3_column_type(statement, column);
  if (type === SQLITE_NULL) return null;
  if (type !== SQLITE_TEXT && type !== SQLITE_BLOB) {
    return sqlite._sqlite3_column_double(statement, column);
  }
  const start = sqlite._sqlite3_column_blob(statement, column);
  const end = start + sqlite._sqlite3_column_bytes(statement, column);
  if (type === SQLITE_BLOB) return sqlite.HEAPU8.slice(start, end);
  return start === end ? "" : bytesToUtf8(sqlite.HEAPU8.subarray(start, end));
}
