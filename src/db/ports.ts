import { createPorts } from "@/core/ports";
import type { SqlParam } from "@/device";

export interface DbPorts {
  /** The backup's change journal. It is told of every statement that succeeded. */
  savePendingChange?(mode: string, sql: string, params: readonly SqlParam[]): Promise<void>;
  /** Stops the upload of an account's media to its backup. */
  stopBackupMediaQueue?(account: string): Promise<void>;
  /** Sends an event to the server, now or once there is a connection. */
  emitSocketEvent?(event: string, payload: unknown, acknowledged?: () => void): void;
}

export const [dbPorts, provideDbPorts] = createPorts<DbPorts>();
