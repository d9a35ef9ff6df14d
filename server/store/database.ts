import Engine from "libsql";
import { z } from "zod";
import { createMemory, type Memory } from "./memory";

type Value = string | number | boolean | null;

/** Rows are read through a schema, which types them and drops what the engine adds. */
export interface Database {
  /** The number of rows changed. */
  run(sql: string, ...values: Value[]): number;
  /** Writes a whole row, over the one that has its key. Records and lists are stored as JSON. */
  put(table: string, row: Readonly<Record<string, Value | object>>): void;
  get<Row>(shape: z.ZodType<Row>, sql: string, ...values: Value[]): Row | null;
  all<Row>(shape: z.ZodType<Row>, sql: string, ...values: Value[]): Row[];
  has(sql: string, ...values: Value[]): boolean;
  remember: Memory["remember"];
  /** All or nothing. May be nested; the work must be synchronous. */
  transaction<Result>(work: () => Result): Result;
  isInTransaction(): boolean;
  /** The number of rows changed since the start, those included that went along with others. */
  changes(): number;
  /** From now on the file may grow by that many bytes. What is deleted makes room in it all the same. */
  limitGrowth(bytes: number): void;
  close(): void;
}

const changes = z.object({ changes: z.number() });
const size = z.object({ pages: z.number(), bytes: z.number() });

export const flagColumn = z.number().transform((value) => value !== 0);

export function jsonColumn<Shape>(shape: z.ZodType<Shape>) {
  return z.string().transform((text) => shape.parse(JSON.parse(text)));
}

/**
 * A few hundred messages change more pages than the engine keeps by default (2 MB), or puts from the
 * log into the database at once (4 MB). Each that is written or read twice costs as much as its message.
 */
const SPACE_FOR_PAGES = "PRAGMA cache_size = -16000; PRAGMA wal_autocheckpoint = 4000";

/** `isGuest` opens it beside the server that it belongs to, and so leaves its form as it is. */
export function openDatabase(
  file: string,
  migrations: readonly string[],
  { isGuest = false } = {},
): Database {
  const engine = new Engine(file);
  engine.exec(`
    PRAGMA busy_timeout = 5000;
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = FULL;
    PRAGMA foreign_keys = ON;
    PRAGMA secure_delete = ON;
    PRAGMA temp_store = MEMORY;
    ${SPACE_FOR_PAGES};
  `);
  const dataVersion = engine.prepare("SELECT data_version AS version FROM pragma_data_version");
  const allChanges = engine.prepare("SELECT total_changes() AS changes");
  const sizeNow = engine.prepare(
    "SELECT page_count AS pages, page_size AS bytes FROM pragma_page_count, pragma_page_size",
  );
  const memory = createMemory(
    () => z.object({ version: z.number() }).parse(dataVersion.get()).version,
  );
  const statements = new Map<string, { statement: Engine.Statement<unknown[]>; forget(): void }>();

  /** Prepares a statement for one run, which must follow at once. */
  function prepare(sql: string) {
    let known = statements.get(sql);
    if (!known) {
      known = { statement: engine.prepare(sql), forget: memory.forgetterFor(sql) };
      statements.set(sql, known);
    }
    known.forget();
    return known.statement;
  }
  const bind = (values: Value[]) => values.map((v) => (typeof v === "boolean" ? Number(v) : v));
  const rows = (sql: string, values: Value[]) => prepare(sql).all(bind(values));
  // `all` leaves a cursor outside the heap until the collector finds it; `get` needs none.
  const firstRow = (sql: string, values: Value[]) => prepare(sql).get(bind(values));

  const database: Database = {
    run: (sql, ...values) => prepare(sql).run(bind(values)).changes,
    put(table, row) {
      const columns = Object.keys(row);
      const values = Object.values(row).map((value) =>
        typeof value === "object" && value !== null ? JSON.stringify(value) : value,
      );
      database.run(
        `INSERT INTO ${table} (${columns.join(", ")}) VALUES (${columns.map(() => "?").join(", ")})
         ON CONFLICT DO UPDATE SET ${columns.map((name) => `${name} = excluded.${name}`).join(", ")}`,
        ...values,
      );
    },
    get(shape, sql, ...values) {
      const row = firstRow(sql, values);
      return row === undefined ? null : shape.parse(row);
    },
    all: (shape, sql, ...values) => rows(sql, values).map((row) => shape.parse(row)),
    has: (sql, ...values) => firstRow(sql, values) !== undefined,
    remember: memory.remember,
    transaction(work) {
      // Taking the writer's place at once: a read that turns into a write after another process
      // has written would be refused, and leave its statement open for good.
      const steps = engine.inTransaction
        ? { begin: "SAVEPOINT work", keep: "RELEASE work", undo: "ROLLBACK TO work; RELEASE work" }
        : { begin: "BEGIN IMMEDIATE", keep: "COMMIT", undo: "ROLLBACK" };
      engine.exec(steps.begin);
      try {
        const result = work();
        engine.exec(steps.keep);
        return result;
      } catch (error) {
        memory.forgetAll();
        // A full disk has already rolled everything back.
        if (engine.inTransaction) engine.exec(steps.undo);
        throw error;
      }
    },
    isInTransaction: () => engine.inTransaction,
    changes: () => changes.parse(allChanges.get()).changes,
    limitGrowth(growth) {
      const { pages, bytes } = size.parse(sizeNow.get());
      engine.exec(`PRAGMA max_page_count = ${pages + Math.max(0, Math.floor(growth / bytes))}`);
    },
    close() {
      try {
        engine.exec("PRAGMA wal_checkpoint(TRUNCATE)");
      } catch {
        // On a full disk the log stays beside the database, and the next start goes on with both.
      }
      statements.clear();
      engine.close();
    },
  };

  function update(): void {
    const version = z.object({ user_version: z.number() });
    const applied = database.get(version, "PRAGMA user_version")?.user_version ?? 0;
    if (applied > migrations.length) throw new Error("it was written by a newer version");
    if (applied === migrations.length) return;
    if (isGuest) throw new Error("it was written by an older version");
    // All or none: after a failure, as on a full disk, the version before still opens it.
    database.transaction(() => {
      for (const migration of migrations.slice(applied)) engine.exec(migration);
      engine.exec(`PRAGMA user_version = ${migrations.length}`);
    });
  }

  try {
    update();
  } catch (error) {
    database.close();
    throw error;
  }
  return database;
}
