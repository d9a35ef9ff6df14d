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

/** The connection that was made ahead, once, or else a new one. */
export function takeConnection(): Promise<IDBDatabase> {
  const taken = ahead ?? connect();
  ahead = undefined;
  return taken;
}
