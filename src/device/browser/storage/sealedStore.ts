import { parseJson } from "@/wire/json";
import { seal, unseal } from "../../shared/ciphers";
import type { SaveChanges } from "../../shared/keyValues";

const DATABASE = "yarvo-device";
const KEYS = "keys";
const RECORDS = "records";
const SEALING_KEY = "sealing";

/** Names tell who talks to whom, so each is sealed with its value and filed under a random id. */
interface SealedRecord {
  id: string;
  sealed: Uint8Array<ArrayBuffer>;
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

  const values = new Map<string, string>();
  const ids = new Map<string, string>();
  // A damaged record reads as never written: one bad draft must not keep the app from starting.
  await Promise.allSettled(
    records.map(async ({ id, sealed }) => {
      const entry = parseJson(await unseal(key, sealed));
      if (!Array.isArray(entry)) return;
      values.set(entry[0], entry[1]);
      ids.set(entry[0], id);
    }),
  );

  async function save(changes: Map<string, string | undefined>): Promise<void> {
    const writes = await Promise.all(
      [...changes].map(async ([name, value]) => {
        const id = ids.get(name) ?? crypto.randomUUID();
        ids.set(name, id);
        if (value === undefined) return { id };
        return { id, sealed: await seal(key, JSON.stringify([name, value])) };
      }),
    );
    try {
      db ??= await connect();
      await commit(db, RECORDS, (store) => {
        for (const write of writes) write.sealed ? store.put(write) : store.delete(write.id);
      });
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
