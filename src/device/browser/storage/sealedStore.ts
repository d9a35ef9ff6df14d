import { parseJson, recordFrom } from "@/wire/json";
import { seal, unseal } from "../../shared/ciphers";
import type { SaveChanges } from "../../shared/keyValues";
import { createPacks, type Pack } from "./packs";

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

/**
 * Names and values in IndexedDB, under a key that scripts can use but never read. It is no hardware
 * key store: whoever holds the whole browser profile holds that key too.
 */
export async function openSealedStore(): Promise<{
  values: Map<string, string>;
  save: SaveChanges;
}> {
  let db: IDBDatabase | undefined = await connect();
  const [key, records] = await Promise.all([
    sealingKey(db),
    resultOf<SealedRecord[]>(db.transaction(RECORDS).objectStore(RECORDS).getAll()),
  ]);
  const stored = (await Promise.all(records.map((record) => readPack(key, record)))).flat();
  const packs = createPacks(stored);
  const values = new Map(stored.flatMap(({ entries }) => [...entries]));

  async function save(changes: Map<string, string | undefined>): Promise<void> {
    for (const [name, value] of changes) packs.set(name, value);
    packs.tidy();
    const writes = await Promise.all(
      [...packs.changed].map(async (pack) => {
        if (pack.entries.size === 0) return { id: pack.id };
        return { id: pack.id, sealed: await seal(key, textOf(pack)) };
      }),
    );
    try {
      db ??= await connect();
      await commit(db, RECORDS, (store) => {
        for (const write of writes) write.sealed ? store.put(write) : store.delete(write.id);
      });
      packs.changed.clear();
    } catch (error) {
      // Phones drop the connection of a page that slept, so the next try makes a new one.
      db?.close();
      db = undefined;
      throw error;
    }
  }

  return { values, save };
}

function connect(): Promise<IDBDatabase> {
  const request = indexedDB.open(DATABASE, 1);
  request.onupgradeneeded = () => {
    request.result.createObjectStore(KEYS);
    request.result.createObjectStore(RECORDS, { keyPath: "id" });
  };
  return resultOf(request);
}

async function sealingKey(db: IDBDatabase): Promise<CryptoKey> {
  const stored = await resultOf<unknown>(db.transaction(KEYS).objectStore(KEYS).get(SEALING_KEY));
  if (stored instanceof CryptoKey) return stored;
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
