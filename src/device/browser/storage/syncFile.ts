export interface SyncAccess {
  write(bytes: Uint8Array, options: { at: number }): number;
  truncate(size: number): void;
  flush(): void;
  close(): void;
}

/** What file handles offer beyond the DOM's types. */
declare global {
  interface FileSystemFileHandle {
    /** For a worker. */
    createSyncAccessHandle(): Promise<SyncAccess>;
    move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
  }
}

/** Not every browser throws on a full disk: some only write less. */
export function writeAll(access: SyncAccess, bytes: Uint8Array, at: number): void {
  if (access.write(bytes, { at }) !== bytes.length) {
    throw new DOMException("The disk is full.", "QuotaExceededError");
  }
}
