import { once } from "node:events";
import { connect, createServer, type Socket } from "node:net";
import { Transform } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";

type Direction = "up" | "down";

/** A slow line passes this much at a time. */
const PACKET = 8 * 1024;

/** One phone's wire to the server. The browser's own offline mode leaves open sockets standing. */
export interface Line {
  readonly port: number;
  cut(): void;
  /** What is sent that way from now on never arrives, its end included, and nobody is told. */
  swallow(direction: Direction | "both"): void;
  /** In each direction. */
  slowTo(bytesPerSecond: number): void;
  /** New connections work again. One that has lost bytes stays dead. */
  restore(): void;
  close(): Promise<void>;
}

export async function openLine(serverPort: number): Promise<Line> {
  const sockets = new Set<Socket>();
  let isCut = false;
  let swallowed: Direction | "both" | undefined;
  let speed = Number.POSITIVE_INFINITY;

  function carry(from: Socket, to: Socket, direction: Direction): void {
    let hasLostBytes = false;
    const isDead = () => (hasLostBytes ||= swallowed === direction || swallowed === "both");
    const wire = new Transform({
      async transform(bytes: Buffer, _encoding, done) {
        const step = Number.isFinite(speed) ? PACKET : bytes.length;
        for (let at = 0; at < bytes.length && !isDead(); at += step) {
          const packet = bytes.subarray(at, at + step);
          if (Number.isFinite(speed)) await delay((1000 * packet.length) / speed);
          this.push(packet);
        }
        done();
      },
    });
    sockets.add(from);
    from.pipe(wire).pipe(to, { end: false });
    wire.on("end", () => isDead() || to.end());
    from.on("error", () => isDead() || to.destroy());
    from.on("close", () => sockets.delete(from));
  }

  const relay = createServer({ noDelay: true }, (phone) => {
    if (isCut) return void phone.destroy();
    const server = connect({ port: serverPort, host: "127.0.0.1", noDelay: true });
    carry(phone, server, "up");
    carry(server, phone, "down");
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
    swallow(direction) {
      swallowed = direction;
    },
    slowTo(bytesPerSecond) {
      speed = bytesPerSecond;
    },
    restore() {
      isCut = false;
      swallowed = undefined;
    },
    async close() {
      cut();
      await once(relay.close(), "close");
    },
  };
}
