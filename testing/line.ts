import { once } from "node:events";
import { connect, createServer, type Socket } from "node:net";

/** One phone's wire to the server. The browser's own offline mode leaves open sockets standing. */
export interface Line {
  readonly port: number;
  cut(): void;
  restore(): void;
  close(): Promise<void>;
}

export async function openLine(serverPort: number): Promise<Line> {
  const sockets = new Set<Socket>();
  let isCut = false;

  const relay = createServer({ noDelay: true }, (phone) => {
    if (isCut) return void phone.destroy();
    const server = connect({ port: serverPort, host: "127.0.0.1", noDelay: true });
    for (const [from, to] of [
      [phone, server],
      [server, phone],
    ] as const) {
      sockets.add(from);
      from.pipe(to);
      from.on("error", () => to.destroy());
      from.on("close", () => sockets.delete(from));
    }
  });
  await once(relay.listen(0, "127.0.0.1"), "listening");
  const address = relay.address();
  if (typeof address !== "object" || !address) throw new Error("The line got no port");

  const cut = () => {
    isCut = true;
    for (const socket of sockets) socket.destroy();
  };
  return {
    port: address.port,
    cut,
    restore() {
      isCut = false;
    },
    async close() {
      cut();
      await once(relay.close(), "close");
    },
  };
}
