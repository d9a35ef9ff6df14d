/*
 * Runs SQL on one SQLite database inside a WebAssembly module, whose memory has to be allocated
 * and freed by hand. A statement is taken from the kept ones or compiled, gets its values bound,
 * is stepped to its end and is then put away for the next use of the same text. A transaction is a
 * row of such runs between BEGIN and COMMIT. Compiling and opening share one small piece of memory
 * for returned pointers, which works because no two calls overlap. After `close` the object must
 * not be used.
 */
import {
  SQLITE_DONE,
  SQLITE_OK,
  SQLITE_OPEN_CREATE,
  SQLITE_OPEN_READWRITE,
  SQLITE_ROW,
} from "@journeyapps/wa-sqlite/src/sqlite-constants.js";
import { utf8ToBytes } from "@/wire/bytes";
import { SqlError, SqlErrorCode } from "../errors";
import type { SqlParam, SqlStatement, SqlValue } from "../types";
import { EngineError } from "./failures";
import type { SqliteModule } from "./module";
import type { PackedResult } from "./protocol";
import { allocate, bind, lastInsertId, readColumn, readPointer } from "./values";

const KEPT_STATEMENTS = 200;
const COMMENTS = /--.*|\/\*[\s\S]*?\*\//g;
/** A pragma may act while it is compiled, and may hold the key. */
const NEVER_KEPT = /^\s*(pragma|attach)\b/i;

const refusal = (message: string) => new SqlError(SqlErrorCode.statement, message);

/** One open database file. Everything here is synchronous, so nothing interleaves. */
export class Connection {
  readonly #sqlite: SqliteModule;
  readonly #db: number;
  /** Room for the two pointers that a call hands back. */
  readonly #out: number;
  /** Compiled statements by their text, the least recently used first. */
  readonly #kept = new Map<string, number>();

  constructor(sqlite: SqliteModule, file: string, vfsName: string) {
    this.#sqlite = sqlite;
    this.#out = sqlite._sqlite3_malloc(8);
    const name = allocate(sqlite, utf8ToBytes(file));
    const vfs = allocate(sqlite, utf8ToBytes(vfsName));
    const flags = SQLITE_OPEN_CREATE | SQLITE_OPEN_READWRITE;
    const result = sqlite._sqlite3_open_v2(name, this.#out, flags, vfs);
    sqlite._sqlite3_free(name);
    sqlite._sqlite3_free(vfs);
    this.#db = readPointer(sqlite, this.#out);
    if (result !== SQLITE_OK) {
      // SQLite usually hands back a handle even when opening fails. The message is read from it
      // first, and then it has to be closed like any other.
      const failure = this.#failure(result);
      this.close();
      throw failure;
    }
  }

  execute({ sql, params = [], readOnly }: SqlStatement): PackedResult {
    // Compiling stands outside the `try`, so a text that fails to compile leaves nothing to put
    // away. From here on the statement goes back even when it is refused or fails.
    const statement = this.#kept.get(sql) ?? this.#compile(sql);
    try {
      if (readOnly && !this.#sqlite._sqlite3_stmt_readonly(statement)) {
        throw refusal("a statement that writes was given as one that reads");
      }
      this.#bind(statement, params);
      return this.#run(statement);
    } finally {
      this.#putAway(sql, statement);
    }
  }

  transaction(statements: readonly SqlStatement[]): PackedResult[] {
    // Outside the `try` on purpose of order: if BEGIN fails because a transaction is already open,
    // that one isn't rolled back.
    this.execute({ sql: "BEGIN" });
    try {
      const results = statements.map((statement) => this.execute(statement));
      this.execute({ sql: "COMMIT" });
      return results;
    } catch (error) {
      // After some failures, a full disk among them, the engine has rolled back by itself.
      if (!this.#sqlite._sqlite3_get_autocommit(this.#db)) this.execute({ sql: "ROLLBACK" });
      throw error;
    }
  }

  close(): void {
    // Statements go before the database, since `sqlite3_close_v2` keeps a connection alive for as
    // long as one of them is left.
    for (const statement of this.#kept.values()) this.#sqlite._sqlite3_finalize(statement);
    this.#kept.clear();
    this.#sqlite._sqlite3_close_v2(this.#db);
    this.#sqlite._sqlite3_free(this.#out);
  }

  #compile(sql: string): number {
    const sqlite = this.#sqlite;
    const text = allocate(sqlite, utf8ToBytes(sql));
    try {
      this.#check(sqlite._sqlite3_prepare_v2(this.#db, text, -1, this.#out, this.#out + 4));
      const statement = readPointer(sqlite, this.#out);
      // The second pointer shows where in `text` the compiler stopped, so the rest must be read
      // before `text` is freed.
      const rest = sqlite.UTF8ToString(readPointer(sqlite, this.#out + 4));
      // "SELECT 1; -- done" passes, as only a comment is left over, while "SELECT 1; DELETE FROM
      // notes" is refused before either part has run. An empty text compiles to a null pointer and
      // is refused too; finalizing null does nothing.
      if (statement && !/[^\s;]/.test(rest.replace(COMMENTS, ""))) return statement;
      sqlite._sqlite3_finalize(statement);
      throw refusal("exactly one statement is run at a time");
    } finally {
      sqlite._sqlite3_free(text);
    }
  }

  #bind(statement: number, params: readonly SqlParam[]): void {
    // SQLite would take a value that wasn't bound as NULL without a word, so the count must match.
    // A numbered parameter such as ?1 counts once, however often it is used.
    const wanted = this.#sqlite._sqlite3_bind_parameter_count(statement);
    if (wanted !== params.length) {
      throw refusal(`the statement takes ${wanted} values and was given ${params.length}`);
    }
    for (let i = 0; i < wanted; i++) this.#check(bind(this.#sqlite, statement, i + 1, params[i]));
  }

  #run(statement: number): PackedResult {
    const sqlite = this.#sqlite;
    const changesBefore = sqlite._sqlite3_total_changes(this.#db);
    let result = sqlite._sqlite3_step(statement);
    // Only after the first step: a change of the schema makes that step compile the statement anew.
    const columns = result === SQLITE_ROW ? this.#columnNames(statement) : [];
    // Row after row in one flat list, which `unpackResult` cuts up again by the number of columns.
    const values: SqlValue[] = [];
    for (; result === SQLITE_ROW; result = sqlite._sqlite3_step(statement)) {
      for (let i = 0; i < columns.length; i++) values.push(readColumn(sqlite, statement, i));
    }
    if (result !== SQLITE_DONE) throw this.#failure(result);
    // The engine's counters still tell of the last write after a statement that changed nothing.
    const wrote = sqlite._sqlite3_total_changes(this.#db) !== changesBefore;
    return {
      columns,
      values,
      rowsAffected: wrote ? sqlite._sqlite3_changes(this.#db) : 0,
      insertId: wrote ? lastInsertId(sqlite, this.#db) : 0,
    };
  }

  #columnNames(statement: number): string[] {
    const sqlite = this.#sqlite;
    return Array.from({ length: sqlite._sqlite3_column_count(statement) }, (_, column) =>
      sqlite.UTF8ToString(sqlite._sqlite3_column_name(statement, column)),
    );
  }

  #putAway(sql: string, statement: number): void {
    const sqlite = this.#sqlite;
    if (NEVER_KEPT.test(sql)) {
      sqlite._sqlite3_finalize(statement);
      return;
    }
    // Resetting ends the statement's hold on the database, and clearing lets go of the bound
    // values. Reset may return the error of a failed step again; `#run` has thrown that already.
    sqlite._sqlite3_reset(statement);
    sqlite._sqlite3_clear_bindings(statement);
    // A Map keeps the order of insertion, so taking the text out and putting it in again makes it
    // the most recent.
    this.#kept.delete(sql);
    this.#kept.set(sql, statement);
    // With 201 texts the first one is finalized and the loop stops at 200. The statement just used
    // stands last and so stays.
    for (const [oldestSql, oldest] of this.#kept) {
      if (this.#kept.size <= KEPT_STATEMENTS) break;
      sqlite._sqlite3_finalize(oldest);
      this.#kept.delete(oldestSql);
    }
  }

  #check(result: number): void {
    if (result !== SQLITE_OK) throw this.#failure(result);
  }

  #failure(result: number): EngineError {
    // The message belongs to the latest call on this database, so it has to be read before another
    // call replaces it.
    const message = this.#sqlite.UTF8ToString(this.#sqlite._sqlite3_errmsg(this.#db));
    return new EngineError(result, message);
  }
}
