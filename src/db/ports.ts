import { createPorts } from "@/core/ports";

export interface DbPorts {
  /** Sends an event to the server, now or once there is a connection. */
  emitSocketEvent(event: string, payload: unknown, acknowledged?: () => void): void;
  /** The current account has read what was just stored of this chat, and its other devices have yet to hear. */
  tellRead(chatId: string): void;
}

export const [dbPorts, provideDbPorts] = createPorts<DbPorts>();
