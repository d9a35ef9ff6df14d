/*
 * Turns calls on a database into request messages for an engine that is reached only through
 * `send`, and its replies back into results or thrown errors. An open connection is just a number
 * that goes along with each of its requests. Nearly everything passes through `ask`, which tells
 * the failure listeners before it throws. Rows arrive as one flat list and become objects here.
 */
import { confine } from "../shared/files";
import { createListeners } from "../shared/listeners";
import type { DatabaseConnection, DatabaseEngine, SqlResult, SqlRow, SqlStatement } from "../types";
import {
  type EngineRequest,
  type PackedResult,
  type SendToEngine,
  unpackFailure,
} from "./protocol";

/** The engine as callers see it, wherever it runs. */
export function connectToEngine(send: SendToEngine): DatabaseEngine {
  // Numbers are given out on this side and are used up even when opening fails, so no two
  // connections share one.
  let lastConnection = 0;
  const failures = createListeners<Error>();

  async function ask(request: EngineRequest) {
    const reply = await send(request);
    if (!reply.failure) return reply;
    const failure = unpackFailure(reply.failure);
    failures.tell(failure);
    throw failure;
  }

  async function run(request: EngineRequest): Promise<SqlResult[]> {
    const { results = [] } = await ask(request);
    return results.map(unpackResult);
  }

  async function inPieces(op: "exportPiece" | "importPiece", name: string, path: string) {
    const file = confine(path);
    // Each reply says where the next piece begins, and one without `next` ends the loop. Replies
    // of 100, 200 and nothing make three requests, at 0, 100 and 200, each sent only after the one
    // before is answered.
    for (let at: number | undefined = 0; at !== undefined; ) {
      at = (await ask({ op, name, path: file, at })).next;
    }
  }

  const connectionTo = (connection: number): DatabaseConnection => ({
    async execute<Row>(statement: SqlStatement) {
      const [result] = await run({ op: "execute", connection, statement });
      // Only the caller knows which columns its statement selects.
      return result as SqlResult<Row>;
    },
    transaction: (statements, dispensable = []) =>
      run({ op: "transaction", connection, statements, dispensable }),
    copyTo: async (name, spareBytes = 0) =>
      void (await ask({ op: "copyTo", connection, name, spareBytes })),
    attach: async (name, schema, key) =>
      void (await ask({ op: "attach", connection, name, schema, key })),
    detach: async (schema) => void (await ask({ op: "detach", connection, schema })),
    close: async () => void (await ask({ op: "close", connection })),
  });

  return {
    onFailure: failures.add,
    // Goes around `ask` and waits for nothing: a failure in the reply is neither thrown nor told
    // to the listeners.
    openAhead: (name, key) => void send({ op: "openAhead", name, key }),
    async open(name, key) {
      const connection = ++lastConnection;
      await ask({ op: "open", connection, name, key });
      return connectionTo(connection);
    },
    size: async (name) => (await ask({ op: "size", name })).size,
    copy: async (from, to) => void (await ask({ op: "copy", from, to })),
    remove: async (name) => void (await ask({ op: "remove", name })),
    exportTo: (name, path) => inPieces("exportPiece", name, path),
    importFrom: (path, name) => inPieces("importPiece", name, path),
  };
}

function unpackResult({ columns, values, rowsAffected, insertId }: PackedResult): SqlResult {
  // Where a name comes twice, the later place wins: columns x, 1, x give x the place 2 and 1 the
  // place 1.
  const places = Object.fromEntries(columns.map((column, place) => [column, place]));
  const rows: SqlRow[] = [];
  // Two columns and the values 1, "a", 2, "b" give rows that start at 0 and 2. Without columns
  // there must be no values either, or the step of 0 would never end the loop.
  for (let start = 0; start < values.length; start += columns.length) {
    // A copy has its shape from the start; grown key by key, a row becomes a slow dictionary. And an engine finds
    // the keys of the object that a loop goes through several times as fast as any others.
    const row: SqlRow = { ...places };
    // The place is looked up because an object lists number-like names first, whatever their order
    // among the columns.
    for (const column in row) row[column] = values[start + (places[column] ?? 0)] ?? null;
    rows.push(row);
  }
  return { rows, rowsAffected, insertId };
}
