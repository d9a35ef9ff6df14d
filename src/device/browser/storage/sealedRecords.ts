/** Reads what `sealedStore.ts` writes. A worker does so too. */
import { parseJson, recordFrom } from "@/wire/json";
import { unseal } from "../../shared/ciphers";
import { LATER, type Pack } from "./packs";
import { connect, KEYS, RECORDS, resultOf } from "./recordsDatabase";

export const SEALING_KEY = "sealing";

/** Names tell who talks to whom, so each is sealed with its value and filed under a random id. */
interface SealedRecord {
  id: string;
  sealed: Uint8Array<ArrayBuffer>;
}

/** A damaged record reads as never written: one bad draft must not keep the app from starting. */
async function readPack(key: CryptoKey, { id, sealed }: SealedRecord): Promise<Pack[]> {
  const content = parseJson(await unseal(key, sealed).catch(() => ""));
  if (Array.isArray(content)) return [{ id, entries: new Map([[content[0], content[1]]]) }];
  const { all } = recordFrom(content);
  return Array.isArray(all) ? [{ id, entries: new Map(all) }] : [];
}

export async function readPacks(
  db: IDBDatabase,
  which: IDBKeyRange,
  awaitedKey: Promise<CryptoKey | undefined>,
): Promise<Pack[]> {
  const asked = db.transaction(RECORDS).objectStore(RECORDS).getAll(which);
  const [key, records] = await Promise.all([awaitedKey, resultOf<SealedRecord[]>(asked)]);
  if (!key) return [];
  return (await Promise.all(records.map((record) => readPack(key, record)))).flat();
}

/**
 * The last shelf, for a worker, which may do something else `meanwhile`. Without the key all of it would read as never
 * written, so this then rejects.
 */
export async function readLater(meanwhile: () => void): Promise<Pack[]> {
  const db = await connect();
  try {
    const reading = readPacks(db, IDBKeyRange.lowerBound(LATER), requiredKey(db));
    meanwhile();
    return await reading;
  } finally {
    db.close();
  }
}

export async function storedKey(db: IDBDatabase): Promise<CryptoKey | undefined> {
  const stored = await resultOf<unknown>(db.transaction(KEYS).objectStore(KEYS).get(SEALING_KEY));
  return stored instanceof CryptoKey ? stored : undefined;
}

async function requiredKey(db: IDBDatabase): Promise<CryptoKey> {
  const key = await storedKey(db);
  if (!key) throw new Error("The sealing key didn't load.");
  return key;
}
