import createModule from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite.mjs";

/**
 * The engine's C interface, as far as we use it; pointers are numbers. The package's own wrapper
 * awaits every row, cuts texts at a NUL and patches `BigInt.prototype`, so we call the C directly.
 */
export interface SqliteModule {
  /** Replaced whenever the heap grows: never keep it across a call. */
  readonly HEAPU8: Uint8Array;
  readonly HEAP32: Int32Array;
  UTF8ToString(pointer: number): string;
  /** The high half of the last 64-bit result. */
  getTempRet0(): number;
  vfs_register(vfs: Vfs, makeDefault: boolean): number;
  _getSqliteFree(): number;
  _sqlite3_malloc(bytes: number): number;
  _sqlite3_free(pointer: number): void;
  _sqlite3_open_v2(name: number, outDb: number, flags: number, vfs: number): number;
  _sqlite3_close_v2(db: number): number;
  _sqlite3_errmsg(db: number): number;
  _sqlite3_get_autocommit(db: number): number;
  _sqlite3_changes(db: number): number;
  _sqlite3_total_changes(db: number): number;
  _sqlite3_last_insert_rowid(db: number): number;
  _sqlite3_prepare_v2(db: number, sql: number, bytes: number, out: number, tail: number): number;
  _sqlite3_stmt_readonly(statement: number): number;
  _sqlite3_step(statement: number): number;
  _sqlite3_reset(statement: number): number;
  _sqlite3_finalize(statement: number): number;
  _sqlite3_clear_bindings(statement: number): number;
  _sqlite3_bind_parameter_count(statement: number): number;
  _sqlite3_bind_null(statement: number, at: number): number;
  _sqlite3_bind_int64(statement: number, at: number, low: number, high: number): number;
  _sqlite3_bind_double(statement: number, at: number, value: number): number;
  _sqlite3_bind_text(statement: number, at: number, text: number, n: number, free: number): number;
  _sqlite3_bind_blob(statement: number, at: number, blob: number, n: number, free: number): number;
  _sqlite3_column_count(statement: number): number;
  _sqlite3_column_name(statement: number, column: number): number;
  _sqlite3_column_type(statement: number, column: number): number;
  _sqlite3_column_double(statement: number, column: number): number;
  _sqlite3_column_blob(statement: number, column: number): number;
  _sqlite3_column_bytes(statement: number, column: number): number;
}

/** A file system under the engine. Every call answers with one of the engine's result codes. */
export interface Vfs {
  readonly name: string;
  jOpen(name: string, file: number, flags: number, outFlags: DataView): number;
  jClose(file: number): number;
  jRead(file: number, into: Uint8Array, offset: number): number;
  jWrite(file: number, bytes: Uint8Array, offset: number): number;
  jTruncate(file: number, size: number): number;
  jFileSize(file: number, outSize: DataView): number;
  jAccess(name: string, flags: number, outExists: DataView): number;
  jDelete(name: string, syncFolder: number): number;
}

interface Compiled {
  instantiateWasm(
    imports: WebAssembly.Imports,
    done: (instance: WebAssembly.Instance, module: WebAssembly.Module) => void,
  ): void;
}

export function loadSqlite(source: { wasmBinary: Uint8Array } | Compiled): Promise<SqliteModule> {
  return createModule(source);
}

export function withCode(code: WebAssembly.Module): Compiled {
  return {
    instantiateWasm: (imports, done) =>
      void WebAssembly.instantiate(code, imports).then((instance) => done(instance, code)),
  };
}
