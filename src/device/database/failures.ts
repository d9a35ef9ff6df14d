import {
  SQLITE_CONSTRAINT,
  SQLITE_ERROR,
  SQLITE_FULL,
} from "@journeyapps/wa-sqlite/src/sqlite-constants.js";
import { SqlError, SqlErrorCode } from "../errors";

const CODES: Record<number, SqlErrorCode> = {
  [SQLITE_ERROR]: SqlErrorCode.statement,
  [SQLITE_FULL]: SqlErrorCode.quota,
  [SQLITE_CONSTRAINT]: SqlErrorCode.constraint,
};

/** The engine's messages that quote a statement or a value, and so may quote somebody's words. */
const QUOTING = /^near .*(syntax error)$|^(unrecognized token|bad JSON path).*$/s;

export class EngineError extends SqlError {
  readonly result: number;

  constructor(result: number, message: string) {
    super(CODES[result] ?? SqlErrorCode.other, message.replace(QUOTING, "$1$2"));
    this.result = result;
  }
}
