import { createPorts } from "@/core/ports";

interface ShellPorts {
  hideSplash(): void;
  /** Resolves once the splash has gone and what lies under it is painted. */
  firstScreenShown(): Promise<void>;
  /** Loads and wires the operations of the database, which is open already. */
  loadDatabase(): Promise<void>;
  /** Loads and wires the socket, the message engine and the services, once. */
  loadEngines(): Promise<void>;
}

export const [shellPorts, provideShellPorts] = createPorts<ShellPorts>();
