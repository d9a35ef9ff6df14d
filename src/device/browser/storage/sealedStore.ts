import { parseJson, recordFrom } from "@/wire/json";
import { seal, unseal } from "../../shared/ciphers";
import { type LaterValues, type SaveChanges, SETTING } from "../../shared/keyValues";
import type { Shelf } from "../../types";
import { createPacks, LATER, OPENING, type Pack } from "./packs";

const DATABASE = "yarvo-device";
const KEYS = "keys";
const RECORDS = "records";
const SEALING_KEY = "sealing";

/** Names tell who talks to whom, so each is sealed with its value and filed under a random id. */
interface SealedRecord {
  id: string;
  sealed: Uint8Array<ArrayBuffer>;
}

function textOf({ entries }: Pack): string {
  const all = [...entries];
  return JSON.stringify(all.length === 1 ? all[0] : { all });
}

/** A damaged record reads as never written: one bad draft must not keep the app from starting. */
async function readPack(key: CryptoKey, { id, sealed }: SealedRecord): Promise<Pack[]> {
  const content = parseJson(await unseal(key, sealed).catch(() => ""));
  if (Array.isArray(content)) return [{ id, entries: new Map([[content[0], content[1]]]) }];
  const { all } = recordFrom(content);
  return Array.isArray(all) ? [{ id, entries: new Map(all) }] : [];
}

async function readPacks(
  db: IDBDatabase,
  which: IDBValidKey | IDBKeyRange,
  awaitedKey: Promise<CryptoKey | undefined>,
): Promise<Pack[]> {
  const asked = db.transaction(RECORDS).objectStore(RECORDS).getAll(which);
  const [key, records] = await Promise.all([awaitedKey, resultOf<SealedRecord[]>(asked)]);
  if (!key) return [];
  return (await Promise.all(records.map((record) => readPack(key, record)))).flat();
}

const valuesIn = (packs: readonly Pack[]) => new Map(packs.flatMap(({ entries }) => [...entries]));

/** A setting of the first shelf, ahead of the store itself. It is empty on a first visit. */
export async function readAhead(key: string): Promise<string> {
  const db = await connect();
  try {
    return valuesIn(await readPacks(db, OPENING, storedKey(db))).get(SETTING + key) ?? "";
  } finally {
    db.close();
  }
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
  let db: IDBDatabase | undefined = await connect();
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

  async function save(changes: Map<string, string | undefined>): Promise<void> {
    if (arrived) packs.takeLater(arrived);
    arrived = undefined;
    for (const [name, value] of changes) packs.set(name, value);
    packs.tidy();
    const writes = await Promise.all(
      [...packs.changed].map(async (pack) => {
        if (pack.entries.size === 0) return { id: pack.id };
        return { id: pack.id, sealed: await seal(key, textOf(pack)) };
      }),
    );
    await connected((held) =>
      commit(held, RECORDS, (store) => {
        for (const write of writes) write.sealed ? store.put(write) : store.delete(write.id);
      }),
    );
    packs.changed.clear();
  }

  const later: LaterValues = {
    includes: (name) => shelfOf(name) === "later",
    async read() {
      const read = await connected((held) =>
        readPacks(held, IDBKeyRange.lowerBound(LATER), awaitedKey),
      );
      arrived = read;
      return valuesIn(read);
    },
  };

  return { values: valuesIn(stored), later, save };
}

function connect(): Promise<IDBDatabase> {
  const request = indexedDB.open(DATABASE, 1);
  request.onupgradeneeded = () => {
    request.result.createObjectStore(KEYS);
    request.result.createObjectStore(RECORDS, { keyPath: "id" });
  };
  return resultOf(request);
}

async function storedKey(db: IDBDatabase): Promise<CryptoKey | undefined> {
  const stored = await resultOf<unknown>(db.transaction(KEYS).objectStore(KEYS).get(SEALING_KEY));
  return stored instanceof CryptoKey ? stored : undefined;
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

function resultOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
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
