import { seal } from "../../shared/ciphers";
import type { LaterValues, SaveChanges } from "../../shared/keyValues";
import type { Shelf } from "../../types";
import { readLaterAside } from "./laterSettings";
import { copyOpening, readOpening } from "./opening";
import { createPacks, isLater, LATER, type Pack } from "./packs";
import { connect, KEYS, RECORDS, takeConnection } from "./recordsDatabase";
import { spendReserve } from "./reserve";
import { readPacks, SEALING_KEY, storedKey } from "./sealedRecords";

const valuesIn = (packs: readonly Pack[]) => new Map(packs.flatMap(({ entries }) => [...entries]));

function textOf({ entries }: Pack): string {
  const all = [...entries];
  return JSON.stringify(all.length === 1 ? all[0] : { all });
}

/**
 * Names and values in IndexedDB, under a key that scripts can use but never read. It is no hardware
 * key store: whoever holds the whole browser profile holds that key too.
 */
export async function openSealedStore(shelfOf: (name: string) => Shelf): Promise<{
  values: Map<string, string>;
  later: LaterValues;
  save: SaveChanges;
}> {
  // Some browsers refuse a worker by throwing.
  const readingAside = readLaterAside().catch(() => undefined);
  let db: IDBDatabase | undefined = await takeConnection();
  const awaitedKey = sealingKey(db);
  const stored = await readPacks(db, IDBKeyRange.upperBound("g"), awaitedKey);
  const key = await awaitedKey;
  const packs = createPacks(stored, shelfOf);
  /** What was read later, until the next write: nothing may change while records are written. */
  let arrived: readonly Pack[] | undefined;

  /** Phones drop the connection of a page that slept, so what failed is tried next on a new one. */
  async function connected<Result>(work: (db: IDBDatabase) => Promise<Result>): Promise<Result> {
    db ??= await connect();
    const used = db;
    try {
      return await work(used);
    } catch (error) {
      used.close();
      if (db === used) db = undefined;
      throw error;
    }
  }

  /** Without a `sealed` content, the record is removed. */
  const write = (records: readonly { id: string; sealed?: Uint8Array }[]) =>
    connected((held) =>
      commit(held, RECORDS, (store) => {
        for (const record of records) record.sealed ? store.put(record) : store.delete(record.id);
      }),
    );

  /** Needs no room, and so leaves a record that holds something else as well. False if there is one. */
  async function removeRecordsOf(names: readonly string[]): Promise<boolean> {
    if (names.length === 0) return true;
    const all = IDBKeyRange.lowerBound("");
    const onDisk = await connected((held) => readPacks(held, all, awaitedKey));
    const gone = new Set(names);
    const isGone = (name: string) => gone.has(name);
    const holding = onDisk.filter(({ entries }) => [...entries.keys()].some(isGone));
    const alone = holding.filter(({ entries }) => [...entries.keys()].every(isGone));
    await write(alone.map(({ id }) => ({ id })));
    return alone.length === holding.length;
  }

  const save: SaveChanges = async (changes, erased, isAssured) => {
    if (arrived) packs.takeLater(arrived);
    arrived = undefined;
    for (const [name, value] of changes) packs.set(name, value);
    packs.tidy();
    const records = await Promise.all(
      [...packs.changed].map(async (pack) => {
        if (pack.entries.size === 0) return { id: pack.id };
        return { id: pack.id, sealed: await seal(key, textOf(pack)) };
      }),
    );
    try {
      await write(records);
    } catch (error) {
      const spend = () => spendReserve(() => write(records));
      // What is assured goes first with all else: an erasure's note mustn't go ahead of what that has removed.
      const isStored =
        (isAssured && (await spend())) ||
        (!(await removeRecordsOf(erased).catch(() => false)) && (await spend()));
      if (!isStored) throw error;
    }
    packs.changed.clear();
    for (const [name, value] of changes) if (shelfOf(name) === "opening") copyOpening(value);
  };

  const later: LaterValues = {
    includes: (name) => isLater(shelfOf(name)),
    async read() {
      const read =
        (await readingAside) ??
        (await connected((held) => readPacks(held, IDBKeyRange.lowerBound(LATER), awaitedKey)));
      arrived = read;
      return valuesIn(read);
    },
  };

  const values = valuesIn(stored);
  const [, opening] = [...values].find(([name]) => shelfOf(name) === "opening") ?? [];
  // Browsers write the copy seconds later, so a kill may have lost the last one. For want of space, they clear this
  // store alone.
  if ((opening ?? "") !== readOpening()) copyOpening(opening);
  return { values, later, save };
}

async function sealingKey(db: IDBDatabase): Promise<CryptoKey> {
  const stored = await storedKey(db);
  if (stored) return stored;
  const key = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
    "encrypt",
    "decrypt",
  ]);
  // Not `put`: a key that is there but didn't load must never be replaced.
  await commit(db, KEYS, (store) => store.add(key, SEALING_KEY));
  return key;
}

function commit(db: IDBDatabase, name: string, write: (store: IDBObjectStore) => void) {
  return new Promise<void>((resolve, reject) => {
    const transaction = db.transaction(name, "readwrite", { durability: "strict" });
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error("The write was abandoned."));
    write(transaction.objectStore(name));
    // Without this a page that is closing would still have to hear back before the write counts.
    transaction.commit();
  });
}
