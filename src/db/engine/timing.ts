/** Logs slow SQL statements. */
import { writeLogToFile } from "@/core/debugLog";

const SLOW_MS = 100;

const statementTotals = { count: 0, milliseconds: 0 };
let lastFinished = 0;

/** A verb and a table, such as "SELECT messages": enough to find it, and never any content. */
export function nameOf(sql: string): string {
  const verb = /\w+/.exec(sql)?.[0];
  const table = /\b(?:FROM|INTO|UPDATE(?:\s+OR\s+\w+)?)\s+(\w+)/i.exec(sql)?.[1];
  return [verb, table].join(" ").trim();
}

export function recordTiming(sql: string, handedOver: number): void {
  const now = performance.now();
  // The engine runs one statement at a time, so the wait behind earlier ones doesn't count.
  const elapsed = now - Math.max(handedOver, lastFinished);
  lastFinished = now;
  statementTotals.count++;
  statementTotals.milliseconds += elapsed;
  if (elapsed >= SLOW_MS) writeLogToFile(`Slow ${nameOf(sql)}: ${Math.round(elapsed)} ms`);
}
