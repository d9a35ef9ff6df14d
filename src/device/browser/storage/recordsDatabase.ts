/** Where the sealed records lie. The page's first script asks for it, so nothing is imported here. */
const DATABASE = "yarvo-device";
export const KEYS = "keys";
export const RECORDS = "records";

export function resultOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

export async function connect(): Promise<IDBDatabase> {
  const request = indexedDB.open(DATABASE, 1);
  request.onupgradeneeded = () => {
    request.result.createObjectStore(KEYS);
    request.result.createObjectStore(RECORDS, { keyPath: "id" });
  };
  return resultOf(request);
}

let ahead: Promise<IDBDatabase> | undefined;

/** The browser takes its time, and meanwhile the code that reads the records can load. */
export function connectAhead(): void {
  ahead = connect();
  // Whoever needs it tries for himself.
  ahead.catch(() => {
    ahead = undefined;
  });
}

function isOpen(db: IDBDatabase): boolean {
  try {
    db.transaction(KEYS);
    return true;
  } catch {
    return false;
  }
}

/** The connection that was made ahead, once, or else a new one. Phones drop that of a page that slept. */
export async function takeConnection(): Promise<IDBDatabase> {
  const taken = await ahead?.catch(() => undefined);
  ahead = undefined;
  return taken && isOpen(taken) ? taken : connect();
}
