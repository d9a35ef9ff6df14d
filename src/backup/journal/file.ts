/**
 * What became of stored messages since the last snapshot, in one file for each account: a line for
 * each change, sealed with the backup's key, so that a restore can repeat it.
 */
import { createKeyedQueue } from "@/core/async/serial";
import { getAccurateTime } from "@/core/time/clock";
import { device, type SqlParam } from "@/device";
import { writeWhole } from "@/device/wholeFile";
import { isRecord, parseJson } from "@/wire/json";
import { textAt } from "../files";
import { getBackupDir } from "../names";
import { getBackupSecretKey } from "../secretKey";

export interface BackupJournalLine {
  /** The order of the changes. */
  seq: number;
  ts: number;
  sql: string;
  params: SqlParam[];
}

type Change = Omit<BackupJournalLine, "seq">;

export interface Written {
  changes: number;
  bytes: number;
}

const READ_AT_ONCE = 20;

/** One writer at a time for each file, so that nothing is lost while it is being rewritten. */
const inTurn = createKeyedQueue();
const waiting = new Map<string, Change[]>();
const lastSeq = new Map<string, number>();

export const getPendingChangesFilePath = (account: string): string =>
  account && `${getBackupDir()}/${account}_trail.jsonl`;

async function readLines(path: string): Promise<string[]> {
  const lines = path ? (await textAt(path)).split("\n") : [];
  return lines.map((line) => line.trim()).filter(Boolean);
}

function isLine(value: unknown): value is BackupJournalLine {
  return (
    isRecord(value) &&
    typeof value.seq === "number" &&
    typeof value.ts === "number" &&
    typeof value.sql === "string" &&
    Array.isArray(value.params)
  );
}

async function openLine(key: string, line: string): Promise<BackupJournalLine[]> {
  const reply = await device.ciphers.decryptText(key, line);
  const change = reply.status === "ok" ? parseJson(reply.data) : undefined;
  return isLine(change) ? [change] : [];
}

/** In the order of the file. Lines that don't open are left out. */
export async function readPendingChangesFromFile(
  path: string,
  account: string,
): Promise<BackupJournalLine[]> {
  const key = getBackupSecretKey(account);
  if (!key) return [];
  const lines = await readLines(path);
  const changes: BackupJournalLine[] = [];
  // Not all at once: a long journal would hold up every message that is to be opened meanwhile.
  for (let next = 0; next < lines.length; next += READ_AT_ONCE) {
    const batch = lines.slice(next, next + READ_AT_ONCE);
    changes.push(...(await Promise.all(batch.map((line) => openLine(key, line)))).flat());
  }
  return changes;
}

export const readPendingChanges = (account: string): Promise<BackupJournalLine[]> =>
  readPendingChangesFromFile(getPendingChangesFilePath(account), account);

async function readLastSeq(account: string): Promise<number> {
  const changes = await readPendingChanges(account);
  return changes.reduce((highest, { seq }) => Math.max(highest, seq), 0);
}

async function write(changes: readonly Change[], account: string, key: string): Promise<Written> {
  const first = (lastSeq.get(account) ?? (await readLastSeq(account))) + 1;
  const sealed = await Promise.all(
    changes.map(({ ts, sql, params }, place) =>
      device.ciphers.encryptText(key, JSON.stringify({ seq: first + place, ts, sql, params })),
    ),
  );
  const lines = sealed.flatMap((reply) => (reply.status === "ok" ? `${reply.data}\n` : []));
  const text = lines.join("");
  await device.files.append(getPendingChangesFilePath(account), text);
  lastSeq.set(account, first + changes.length - 1);
  return { changes: lines.length, bytes: text.length };
}

/** Changes that came while the file was busy go together, since every append writes the file anew. */
async function writeWaiting(account: string, key: string): Promise<Written> {
  const changes = waiting.get(account) ?? [];
  waiting.delete(account);
  if (changes.length === 0) return { changes: 0, bytes: 0 };
  try {
    return await write(changes, account, key);
  } catch (error) {
    // On a full phone these changes are written with a later one. Without them, a restore would
    // bring back what is erased.
    waiting.set(account, [...changes, ...(waiting.get(account) ?? [])]);
    throw error;
  }
}

/** Resolves with what it has written, of all that waited. */
export function appendChange(
  account: string,
  key: string,
  sql: string,
  params: readonly SqlParam[],
): Promise<Written> {
  const change = { ts: getAccurateTime(), sql, params: [...params] };
  waiting.set(account, [...(waiting.get(account) ?? []), change]);
  return inTurn(account, () => writeWaiting(account, key));
}

export async function countJournalLines(account: string): Promise<number> {
  return inTurn(account, async () => (await readLines(getPendingChangesFilePath(account))).length);
}

/** With all changes that have been reported by now. */
export function statJournal(account: string) {
  return inTurn(account, () => device.files.stat(getPendingChangesFilePath(account)));
}

/** A copy that stays as it is while the journal grows. False when there is no journal. */
export function copyJournal(account: string, to: string): Promise<boolean> {
  return inTurn(account, async () => {
    const path = getPendingChangesFilePath(account);
    if (!(await device.files.exists(path))) return false;
    await device.files.copy(path, to);
    return true;
  });
}

function replaceLines(path: string, lines: readonly string[]): Promise<void> {
  const text = `${lines.join("\n")}\n`;
  return writeWhole(device.files, path, (part) => device.files.write(part, text));
}

/**
 * Puts another phone's changes before this one's. The snapshot that both belong to stays until the next
 * backup, and the journal beside it is replaced whole.
 */
export function adoptChanges(account: string, from: string): Promise<void> {
  return inTurn(account, async () => {
    const path = getPendingChangesFilePath(account);
    const lines = new Set([...(await readLines(from)), ...(await readLines(path))]);
    if (lines.size === 0) return;
    await replaceLines(path, [...lines]);
    lastSeq.delete(account);
  });
}

/** Drops the first lines: the snapshot that has just been stored contains what they tell. */
export function dropChangesAlreadyInBackup(account: string, count: number): Promise<void> {
  return inTurn(account, async () => {
    const path = getPendingChangesFilePath(account);
    const lines = count > 0 ? await readLines(path) : [];
    if (lines.length === 0) return;
    const left = lines.slice(count);
    if (left.length === 0) return removeJournal(account);
    await replaceLines(path, left);
  });
}

async function removeJournal(account: string): Promise<void> {
  await device.files.remove(getPendingChangesFilePath(account));
  lastSeq.set(account, 0);
}

export function clearPendingChanges(account: string): Promise<void> {
  return account ? inTurn(account, () => removeJournal(account)) : Promise.resolve();
}
