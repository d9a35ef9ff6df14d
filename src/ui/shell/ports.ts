import { createPorts } from "@/core/ports";

interface ShellPorts {
  hideSplash(): void;
  /** Loads and wires the socket, the message engine and the services, once. */
  loadEngines(): Promise<void>;
}

export const [shellPorts, provideShellPorts] = createPorts<ShellPorts>();
