/*
 * Defines what crosses between the code that asks for a database and the host that runs the
 * engine. A request is told apart by its op, and a failure travels as plain data: packFailure
 * flattens the error in the host, and unpackFailure builds an error from it again.
 */
import { DatabaseOpenError, isDiskFull, type OpenFailure, SqlError, SqlErrorCode } from "../errors";
import type { SqlStatement, SqlValue } from "../types";

/** Rows travel as one flat list, which crosses to another thread much faster than objects do. */
export interface PackedResult {
  columns: string[];
  /**
   * Two columns and six values make three rows.
   */
  values: SqlValue[];
  rowsAffected: number;
  insertId: number;
}

export type EngineRequest =
  | { op: "open"; connection: number; name: string; key: string }
  | { op: "openAhead"; name: string; key: string }
  | { op: "execute"; connection: number; statement: SqlStatement }
  | {
      op: "transaction";
      connection: number;
      statements: readonly SqlStatement[];
      /**
       * Databases that may be removed when the disk is full, tried in this order once emptying the
       * log hasn't helped.
       */
      dispensable: readonly string[];
    }
  | { op: "copyTo"; connection: number; name: string; spareBytes: number }
  | { op: "attach"; connection: number; name: string; schema: string; key: string }
  | { op: "detach"; connection: number; schema: string }
  | { op: "close"; connection: number }
  | { op: "size"; name: string }
  | { op: "copy"; from: string; to: string }
  | { op: "remove"; name: string }
  | { op: "exportPiece" | "importPiece"; name: string; path: string; at: number };

export type EngineFailure = { message: string } & (
  | { code: SqlErrorCode }
  | { reason: OpenFailure }
);

export interface EngineReply {
  results?: PackedResult[];
  /**
   * Left undefined when no such database exists.
   */
  size?: number;
  /** Where the next piece begins; none after the last. */
  next?: number;
  failure?: EngineFailure;
}

/** Replies come in the order of their requests. */
export type SendToEngine = (request: EngineRequest) => Promise<EngineReply>;

/**
 * A full disk is checked for before the error's own code is used, so it is reported as quota even
 * if the error isn't a SqlError.
 */
export function packFailure(error: unknown): EngineFailure {
  const message = error instanceof Error ? error.message : String(error);
  if (error instanceof DatabaseOpenError) return { reason: error.reason, message };
  if (isDiskFull(error)) return { code: SqlErrorCode.quota, message };
  return { code: error instanceof SqlError ? error.code : SqlErrorCode.other, message };
}

/**
 * An EngineError comes back as a plain SqlError, with its code but without its result.
 */
export function unpackFailure(failure: EngineFailure): Error {
  return "reason" in failure
    ? new DatabaseOpenError(failure.reason, failure.message)
    : new SqlError(failure.code, failure.message);
}
