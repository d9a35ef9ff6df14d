/** What outlives a run of the app. */
export interface Disk {
  isFull: boolean;
  /** The database has room all the same. */
  sparesDatabase: boolean;
  /** Settings that are assured have room all the same. */
  keepsRoom: boolean;
  /** The free bytes that the phone reports. Writing doesn't lessen them. */
  freeBytes: number;
  values: Map<string, string>;
  /** A folder has no content. */
  files: Map<string, { content?: Blob; modified: number }>;
  databaseFiles: Map<string, { size: number; data: ArrayBuffer }>;
  /** Bytes that the database's files may take together. */
  databaseRoom: number;
  hasLastNote: boolean;
}

export const createDisk = (): Disk => ({
  isFull: false,
  sparesDatabase: false,
  keepsRoom: false,
  freeBytes: 64 * 1024 ** 3,
  values: new Map(),
  files: new Map(),
  databaseFiles: new Map(),
  databaseRoom: Number.POSITIVE_INFINITY,
  hasLastNote: false,
});

/** A copy that the old run can no longer change. */
export const copyDisk = (disk: Disk): Disk => ({
  isFull: disk.isFull,
  sparesDatabase: disk.sparesDatabase,
  keepsRoom: disk.keepsRoom,
  freeBytes: disk.freeBytes,
  values: new Map(disk.values),
  files: new Map(disk.files),
  databaseFiles: structuredClone(disk.databaseFiles),
  databaseRoom: disk.databaseRoom,
  hasLastNote: disk.hasLastNote,
});

export function databaseBytesOn({ databaseFiles }: Disk): number {
  return [...databaseFiles.values()].reduce((sum, { size }) => sum + size, 0);
}

export function requireRoom(disk: Disk): void {
  if (disk.isFull) throw new DOMException("The disk is full.", "QuotaExceededError");
}
