/** What lies in the data folder is for the server's user alone. The folder itself may be the operator's, and open. */
import { chmodSync, closeSync, mkdirSync, openSync, statSync } from "node:fs";

const OF_OTHERS = 0o077;

function close(path: string): void {
  const { mode } = statSync(path);
  if ((mode & OF_OTHERS) === 0) return;
  try {
    chmodSync(path, mode & ~OF_OTHERS);
  } catch {
    // Some file systems know no rights, or keep those that they were mounted with.
  }
}

export function closedFolder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  close(path);
  return path;
}

/** Made where it doesn't exist. */
export function closedFile(path: string): string {
  closeSync(openSync(path, "a", 0o600));
  close(path);
  return path;
}
