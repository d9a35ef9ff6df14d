/** What became of each media file of an account: one JSON line for each event, the last one holds. */

import { createKeyedQueue } from "@/core/async/serial";
import { tolerate } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { isRecord, parseJson } from "@/wire/json";
import { textAt } from "../files";
import { qlog } from "../log";
import { getBackupDir } from "../names";

/**
 * "done" is in the backup, and so is "orphan", though no message names it any more. "skipped" and
 * "unprocessable" never will be; "deleted" may come again.
 */
export type MediaState = "done" | "skipped" | "unprocessable" | "orphan" | "deleted";

export interface MediaLedgerState {
  done: Set<string>;
  blocked: Set<string>;
  status: Map<string, string>;
  /** When each name's last line was written. */
  seenAt: Map<string, number>;
  /** Lines that can't be read included. */
  lineCount: number;
}

/** Longer than an orphan is kept, or its clock would be forgotten. */
export const MEDIA_LEDGER_KEEP_MS = 60 * 24 * 60 * 60 * 1000;

const inTurn = createKeyedQueue();

export const mediaLedgerPath = (account: string) =>
  `${getBackupDir()}/tiles_ledger_${account}.jsonl`;

export const isSettledInLedger = ({ done, blocked }: MediaLedgerState, name: string): boolean =>
  done.has(name) || blocked.has(name);

function take(ledger: MediaLedgerState, name: string, state: string, time: number): void {
  ledger.status.set(name, state);
  ledger.seenAt.set(name, time);
  ledger.done.delete(name);
  ledger.blocked.delete(name);
  if (state === "done") ledger.done.add(name);
  if (state === "skipped" || state === "unprocessable") ledger.blocked.add(name);
}

function parseMediaLedger(text: string): MediaLedgerState {
  const ledger: MediaLedgerState = {
    done: new Set(),
    blocked: new Set(),
    status: new Map(),
    seenAt: new Map(),
    lineCount: 0,
  };
  for (const line of text.split("\n")) {
    if (!line.trim()) continue;
    ledger.lineCount += 1;
    const entry = parseJson(line);
    if (!isRecord(entry)) {
      qlog("media ledger: ignoring unparseable line");
      continue;
    }
    const { n, s, t } = entry;
    if (typeof n !== "string" || !n) continue;
    take(ledger, n, typeof s === "string" ? s : "done", typeof t === "number" ? t : 0);
  }
  return ledger;
}

/** Each addition writes the whole file anew, and a first backup has thousands. */
const LINES_IN_A_WRITE = 25;

const unwritten = new Map<string, string[]>();

async function writeNoted(account: string): Promise<void> {
  const lines = unwritten.get(account) ?? [];
  unwritten.delete(account);
  if (lines.length === 0) return;
  const written = device.files.append(mediaLedgerPath(account), lines.join(""));
  await tolerate("Adding to the media ledger", written);
}

/** Writes down what has been noted. */
export const flushMediaLedger = (account: string): Promise<void> =>
  inTurn(account, () => writeNoted(account));

/** A ledger that can't be read counts as empty: the files that it names are sent once more. */
export async function readMediaLedger(account: string): Promise<MediaLedgerState> {
  await flushMediaLedger(account);
  const reading = textAt(mediaLedgerPath(account));
  return parseMediaLedger(await tolerate("Reading the media ledger", reading, ""));
}

const lineOf = (n: string, s: string, t: number) => `${JSON.stringify({ n, s, t })}\n`;

function note(
  account: string,
  names: readonly string[],
  state: MediaState,
  time = getAccurateTime(),
): number {
  const added = names.map((name) => lineOf(name, state, time));
  const lines = [...(unwritten.get(account) ?? []), ...added];
  unwritten.set(account, lines);
  return lines.length;
}

/**
 * Notes one event of many, whose lines are written together. `flushMediaLedger` writes the last of
 * them.
 */
export async function noteInMediaLedger(
  account: string,
  name: string,
  state: MediaState,
): Promise<void> {
  if (note(account, [name], state) >= LINES_IN_A_WRITE) await flushMediaLedger(account);
}

export function appendMediaLedger(
  account: string,
  names: readonly string[],
  state: MediaState,
  time?: number,
): Promise<void> {
  note(account, names, state, time);
  return flushMediaLedger(account);
}

/**
 * Drops the lines that have been overtaken, and names that are neither among the account's `items`
 * nor young.
 */
export function compactMediaLedger(
  account: string,
  items: readonly { remoteName: string; created: number }[],
): Promise<void> {
  return inTurn(account, async () => {
    await writeNoted(account);
    const { done, status, seenAt, lineCount } = parseMediaLedger(
      await textAt(mediaLedgerPath(account)),
    );
    const live = new Set(items.map(({ remoteName }) => remoteName));
    const now = getAccurateTime();
    const oldest = now - MEDIA_LEDGER_KEEP_MS;
    const kept = [...status].filter(([name]) => live.has(name) || (seenAt.get(name) ?? 0) > oldest);
    if (kept.length >= lineCount) return;
    const newest = items.reduce(
      (latest, { remoteName, created }) =>
        done.has(remoteName) ? Math.max(latest, created) : latest,
      0,
    );
    if (newest > 0) setMediaUploadedUntil(newest, account);
    const lines = kept.map(([name, state]) => lineOf(name, state, seenAt.get(name) || now));
    await device.files.write(mediaLedgerPath(account), lines.join(""));
  });
}

export function clearMediaLedger(account: string): Promise<void> {
  unwritten.delete(account);
  return inTurn(account, () => device.files.remove(mediaLedgerPath(account)));
}

export const setMediaUploadedUntil = (time: number, account: string): void =>
  backupPrefs.mediaUploadedUntil.of(account).set(time);
