import { createPorts } from "@/core/ports";

export interface DbPorts {
  /** Sends an event to the server, now or once there is a connection. */
  emitSocketEvent(event: string, payload: unknown, acknowledged?: () => void): void;
}

export const [dbPorts, provideDbPorts] = createPorts<DbPorts>();
