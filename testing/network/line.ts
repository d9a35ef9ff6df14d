import { once } from "node:events";
import { connect, createServer, type Socket } from "node:net";
import { Transform } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";

type Direction = "up" | "down";

/** A slow line passes this much at a time. */
const PACKET = 8 * 1024;
/**
 * Delays every packet by up to that many milliseconds, on each line by another amount. That shows
 * code which relies on an order.
 */
const LATENESS_MS = Number(process.env.LATE_LINES ?? 0);

/** One phone's wire to the server. The browser's own offline mode leaves open sockets standing. */
export interface Line {
  readonly port: number;
  /** Whether any connection stands. */
  isInUse(): boolean;
  /** Whether anything is still under way, in that direction or in either. */
  isCarrying(direction?: Direction): boolean;
  cut(): void;
  /** Bytes that are sent that way from now on never arrive, the connection's end included, and nobody is told. */
  swallow(direction: Direction | "both"): void;
  /** Keeps back what is sent that way from now on, until it is let go; then it arrives in its order. */
  hold(direction: Direction): () => void;
  /** Limits each direction, for all connections together. A new connection costs a round trip more. */
  slowTo(bytesPerSecond: number, roundTripMs?: number): void;
  /** All that has reached the phone so far. */
  bytesReceived(): number;
  /** New connections work again. One that has lost bytes stays dead. */
  restore(): void;
  close(): Promise<void>;
}

async function until(time: number): Promise<void> {
  if (time > performance.now()) await delay(time - performance.now());
}

/** A function serves for a server that comes back on another port. */
export async function openLine(serverPort: number | (() => number)): Promise<Line> {
  const sockets = new Set<Socket>();
  let isCut = false;
  let swallowed: Direction | "both" | undefined;
  const released: Record<Direction, Promise<void>> = {
    up: Promise.resolve(),
    down: Promise.resolve(),
  };
  let speed = Number.POSITIVE_INFINITY;
  let roundTrip = 0;
  const busyUntil = { up: 0, down: 0 };
  const carried = { up: 0, down: 0 };
  const underWay = { up: 0, down: 0 };

  /** Resolves when the packet has had its turn and is on its way. */
  function takeTurn(direction: Direction, packet: Buffer): Promise<void> {
    const start = Math.max(busyUntil[direction], performance.now());
    busyUntil[direction] = start + (1000 * packet.length) / speed;
    return until(busyUntil[direction]);
  }

  const delays = { up: LATENESS_MS * Math.random(), down: LATENESS_MS * Math.random() };
  const lateness = (direction: Direction) => delays[direction] * Math.random() ** 2;

  function carry(from: Socket, to: Socket, direction: Direction): void {
    let hasLostBytes = false;
    const isDead = () => (hasLostBytes ||= swallowed === direction || swallowed === "both");
    const connectedAt = performance.now() + roundTrip;
    let arrived = Promise.resolve();
    const wire = new Transform({
      flush: (done) => void arrived.then(() => done()),
      async transform(bytes: Buffer, _encoding, done) {
        const step = Number.isFinite(speed) ? PACKET : bytes.length;
        for (let at = 0; at < bytes.length && !isDead(); at += step) {
          const packet = bytes.subarray(at, at + step);
          if (Number.isFinite(speed)) await takeTurn(direction, packet);
          const due =
            Math.max(connectedAt, performance.now()) + roundTrip / 2 + lateness(direction);
          underWay[direction] += 1;
          arrived = arrived.then(async () => {
            await until(due);
            await released[direction];
            underWay[direction] -= 1;
            carried[direction] += packet.length;
            this.push(packet);
          });
          // Without a delay nothing is under way, and a reader that stalls holds the writer up.
          if (roundTrip === 0 && LATENESS_MS === 0) await arrived;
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
    const port = typeof serverPort === "number" ? serverPort : serverPort();
    const server = connect({ port, host: "127.0.0.1", noDelay: true });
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
    isInUse: () => sockets.size > 0,
    isCarrying: (direction) => (direction ? underWay[direction] : underWay.up + underWay.down) > 0,
    cut,
    swallow(direction) {
      swallowed = direction;
    },
    hold(direction) {
      let letGo = () => {};
      released[direction] = new Promise((resolve) => {
        letGo = resolve;
      });
      return letGo;
    },
    slowTo(bytesPerSecond, roundTripMs = 0) {
      speed = bytesPerSecond;
      roundTrip = roundTripMs;
    },
    bytesReceived: () => carried.down,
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
