/** The backup's lines in the debug log, gathered so that a run costs a handful of writes. */
import { writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";

const LINES_AT_ONCE = 40;
const WAIT_MS = 1500;

let lines: string[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;

function wordOf(value: unknown): string {
  if (value instanceof Error) return value.message;
  if (value === null || typeof value !== "object") return String(value ?? null);
  try {
    return JSON.stringify(value);
  } catch {
    return String(value);
  }
}

export function flushDebugMirror(): void {
  clearTimeout(timer);
  timer = undefined;
  const text = lines.join("\n");
  lines = [];
  writeLogToFile(text);
}

/** Never pass it a secret, nor any part of one. */
export function qlog(...values: unknown[]): void {
  if (!globalState.currentUserDebugLogsEnabled) return;
  lines.push(`[yarvobackup] ${values.map(wordOf).join(" ")}`);
  if (lines.length >= LINES_AT_ONCE) flushDebugMirror();
  else timer ??= setTimeout(flushDebugMirror, WAIT_MS);
}
