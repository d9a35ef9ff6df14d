/** The wire below a socket: who gets one, how much is read from it, and when it counts as dead. */
import { type Server as HttpServer, type IncomingMessage, ServerResponse } from "node:http";
import type { Duplex } from "node:stream";
import { setTimeout as delay, setImmediate as nextRound } from "node:timers/promises";
import { Server, type ServerOptions, type Socket } from "socket.io";
import { type ServerOptions as WebSocketOptions, WebSocketServer } from "ws";
import { DEAD_AFTER_SECONDS, NETWORK_FULL, PING_EVERY_SECONDS } from "@/wire/socket/line";
import { createCache } from "../../cache";
import type { Context } from "../../context";
import { passInPieces, type ReadInTurn } from "../../http/reading";
import { allowances, beyondFairShare, MOST_LIVE, overfull } from "../../http/unsent";
import { isTooWide } from "../../input";
import { countedFor, networkOf } from "../../security/address";
import { createFairQueue } from "../../security/fairQueue";
import type { Limiter } from "../../security/limiter";
import { createTally } from "../../tally";
import { SECOND } from "../../time";
import { createDepartures, type Departures } from "./departures";

type Wire = Socket["conn"];

interface Packet {
  data?: unknown;
}

/** All that is read until a token has proved good: a handshake, many times over. */
const BYTES_WITHOUT_TOKEN = 16 * 1024;
/** What an event costs beside its bytes. Until it is greeted, the app sends none. */
const BYTES_PER_EVENT = 512;
/** Between the packets of a polled piece. */
const PACKET_END = "\u001e";
/** The app is warned of anything larger, since it hears nothing else while that arrives. */
const LARGE = 32 * 1024;
/** Pongs, acknowledgements and tests of the line, which no lane holds back. */
const MOST_SIGNALS_PER_SECOND = 1000;
/**
 * A line with no more signals than this is never cut for its neighbours. Phones send more only
 * while they are greeted.
 */
const FEW_SIGNALS_PER_SECOND = 10;
const LONGEST_ACKNOWLEDGEMENT = 100;
/** Thousands may come at once. What their sockets and greetings cost would hold everybody up. */
const LET_IN_AT_ONCE = 64;
/** Of requests by lines that poll, or claim to. Thousands may come at once, and each is answered in one go. */
const REQUESTS_PER_ROUND = 8;
/** How many times the sockets that an address may have, those included that have yet to show a good token. */
const WITH_NEWCOMERS = 1.5;
/** So many lines of an account never make way for its neighbours. */
const PHONE_AND_LAPTOP = 2;
/** How often whoever comes too fast looks whether his address may open another socket. */
const LOOK_AGAIN_AFTER = 50;
/** A line that has taken nothing for so long won't any more. The slowest take what a line may be given by then. */
const STUCK_FOR_GOOD_SECONDS = 300;

/** The first character of a message says what it is. The app sends nothing else, and no bytes. */
const [CONNECT, DISCONNECT, EVENT, ACKNOWLEDGEMENT] = "0123";

export interface Line {
  readonly address: string;
  /** All the addresses that its owner may have. */
  readonly network: string;
  /** Empty until its token has proved good, as is the next. */
  account: string;
  udid: string;
  /** The socket's token is good, so it may send large events. */
  isTrusted: boolean;
  /** What waits behind its greeting, in bytes. */
  held: number;
  /** In bytes, what it has brought of an event that isn't whole yet. */
  arriving: number;
  /** In bytes, the events that wait for their turn. */
  unserved: number;
  /** What people say to its owner, and he can wait for. */
  departures: Departures;
  /** In bytes, what has yet to be taken. What still waits here of calls isn't in it: no greeting could bring that. */
  unsent(): number;
  /** All that has been sent so far, in bytes. */
  sent(): number;
  /** The part of it that belongs to the greeting. Held against the line, it would bring the next greeting. */
  greeting: number;
  /** How much may wait for it before it gets nothing live. */
  allowance: number;
  /** Called whenever the phone has taken something, however much still waits: others may go on writing. */
  onTaken?(): void;
  onLargeAhead?(bytes: number): void;
  /** For whatever is answered without waiting for a turn. Too many of them cut the line. */
  countSignal(): void;
  /** Cuts the line at once, whatever is still on its way. */
  cut(): void;
}

type Transport = Wire["transport"];

/** The library would decode a polled piece in one go: a second for 800 kB of tiny packets. */
function passPackets(transport: Transport, take: (readSome: () => boolean) => void): void {
  const decode: (packet: string) => void = Reflect.get(transport, "onData").bind(transport);
  function onData(piece: unknown): void {
    const packets = String(piece);
    let next = 0;
    take(() => {
      if (transport.readyState !== "open") return false;
      const end = packets.indexOf(PACKET_END, next);
      decode(packets.slice(next, end < 0 ? undefined : end));
      next = end + 1;
      return end >= 0;
    });
  }
  Object.assign(transport, { onData });
}

/** Nobody could answer it: what it says isn't read. */
function refuseWide(transport: Transport, cut: () => void): void {
  const take: (packet: Packet) => void = Reflect.get(transport, "onPacket").bind(transport);
  const isWide = ({ data }: Packet) => typeof data === "string" && isTooWide(data);
  const onPacket = (packet: Packet) => (isWide(packet) ? cut() : take(packet));
  Object.assign(transport, { onPacket });
}

function watch(wire: Wire, address: string, limiter: Limiter, readInTurn: ReadInTurn) {
  const stream = wire.transport.name === "websocket" ? wire.request.socket : null;
  let untrustedBytes = 0;
  const unsent = { queued: 0, leaving: 0, stuckSeconds: 0 };
  let sent = 0;
  const departures = createDepartures(wire);
  let signals = 0;
  let silentSeconds = 0;
  let hasConnected = false;
  /** What has come and has yet to be read: only one who polls has more than one of these. */
  let unread = 0;

  const line: Line = {
    address,
    network: networkOf(address),
    account: "",
    udid: "",
    isTrusted: false,
    held: 0,
    arriving: 0,
    unserved: 0,
    departures,
    unsent: () => departures.waiting.words + unsent.queued + unsent.leaving,
    sent: () => sent,
    greeting: 0,
    allowance: MOST_LIVE,
    countSignal() {
      signals += 1;
      limiter.count("signalsByAddress", line.network);
      const hasLeft = limiter.hasLeft("signalsByAddress", line.network);
      if (signals <= (hasLeft ? MOST_SIGNALS_PER_SECOND : FEW_SIGNALS_PER_SECOND)) return;
      if (!hasLeft) limiter.tell("signalsByAddress");
      line.cut();
    },
    cut() {
      wire.close(true);
      stream?.destroy();
    },
  };

  /** Counts bytes as they come, not frames, which are whole in memory by the time they are seen. */
  function mayRead(bytes: number): boolean {
    silentSeconds = 0;
    line.arriving += bytes;
    if (line.isTrusted) return true;
    untrustedBytes += bytes;
    if (untrustedBytes > BYTES_WITHOUT_TOKEN) line.cut();
    return untrustedBytes <= BYTES_WITHOUT_TOKEN;
  }

  function isExpected(message: unknown): boolean {
    if (typeof message !== "string") return false;
    const kind = message[0];
    if (kind === EVENT) return true;
    if (kind === CONNECT && !hasConnected) {
      hasConnected = true;
      return true;
    }
    return (
      (kind === ACKNOWLEDGEMENT || kind === DISCONNECT) && message.length <= LONGEST_ACKNOWLEDGEMENT
    );
  }

  const reader = {
    network: line.network,
    path: () => [address, line.account, wire.transport.sid],
    cut: line.cut,
  };
  function take(readSome: () => boolean): void {
    unread += 1;
    readInTurn(reader, () => {
      let isLeft = false;
      try {
        isLeft = readSome();
        return isLeft;
      } finally {
        if (!isLeft) unread -= 1;
      }
    });
  }
  if (stream) passInPieces(stream, take);
  else passPackets(wire.transport, take);
  refuseWide(wire.transport, line.cut);
  stream?.on("data", (chunk: Buffer) => mayRead(chunk.length));
  // A greeting is some forty frames, and each would cost a call of the system's.
  wire.on("flush", () => {
    stream?.cork();
    process.nextTick(() => stream?.uncork());
  });
  wire.on("packet", ({ type, data }) => {
    line.arriving = 0;
    // The more a line is sent, the more it is asked, so its answers are no signals that it may be cut for.
    if (type === "pong" && departures.hearAnswer()) {
      unsent.stuckSeconds = 0;
      line.onTaken?.();
    } else if (type !== "message") line.countSignal();
    else if (!isExpected(data)) line.cut();
    else if (data[0] === EVENT) mayRead(BYTES_PER_EVENT);
    else line.countSignal();
  });
  wire.on("packetCreate", ({ data = "" }) => {
    if (data.length > LARGE) line.onLargeAhead?.(data.length);
    unsent.queued += data.length;
    sent += data.length;
  });
  wire.on("flush", () => {
    unsent.leaving += unsent.queued;
    unsent.queued = 0;
  });
  wire.transport.on("drain", () => {
    unsent.leaving = 0;
    // The system takes a ping at once, whether or not the phone does.
    if (!departures.isAsking()) unsent.stuckSeconds = 0;
    line.greeting = Math.min(line.greeting, unsent.queued);
  });

  function tick(): void {
    signals = 0;
    silentSeconds = unread > 0 ? 0 : silentSeconds + 1;
    if (departures.isAsking() || unsent.leaving > 0) unsent.stuckSeconds += 1;
    const isStuck = unsent.stuckSeconds >= STUCK_FOR_GOOD_SECONDS;
    if (silentSeconds >= DEAD_AFTER_SECONDS || isStuck) line.cut();
  }

  /** Whoever polls sends the next piece once the one before was taken, and would fill the memory else. */
  async function allRead(): Promise<void> {
    while (unread > 0) await nextRound();
  }

  return { line, mayRead, tick, allRead };
}

/** A browser sends a megabyte in some dozens. */
const MOST_FRAGMENTS = 1024;

class SocketServer extends WebSocketServer {
  constructor(options: WebSocketOptions) {
    super({ ...options, maxFragments: MOST_FRAGMENTS });
  }
}

type ServingOptions = Pick<ServerOptions, "path" | "maxHttpBufferSize"> &
  Partial<Pick<ServerOptions, "pingTimeout" | "connectTimeout">>;

/** `turnToGreet` resolves once all who wait for a greeting by now have had a turn. */
export function createLines(
  { limiter, addressOf, settings, readInTurn }: Context,
  turnToGreet: (network: string) => Promise<void>,
) {
  const watched = new Map<string, ReturnType<typeof watch>>();
  /** By address and by network, the oldest first. */
  const open = new Map<string, Set<Line>>();
  const arrivals = createFairQueue(LET_IN_AT_ONCE);
  const requests = createFairQueue(REQUESTS_PER_ROUND);
  /** By network. The addresses in it take turns. */
  const gates = createCache<ReturnType<typeof createFairQueue>>(10_000);
  /** How many wait to open a socket, by address and by network. */
  const awaiting = createTally();
  /** Of the servers of sockets on the port. */
  const paths: string[] = [];
  let isStopped = false;
  // Seconds are counted, not read off the clock: a server that stood still has heard nobody.
  const clock = setInterval(() => {
    for (const { tick } of watched.values()) tick();
    const piles = [...watched.values()].map(({ line }) => ({
      line,
      account: line.account,
      network: line.network,
      bytes:
        line.unsent() + line.departures.waiting.inCalls + line.held + line.arriving + line.unserved,
    }));
    const allowanceOf = allowances(piles, limiter);
    for (const pile of piles) pile.line.allowance = allowanceOf(pile);
    for (const { line } of overfull(piles, limiter)) line.cut();
    cutSurplus();
  }, SECOND);

  /**
   * Of the lines of all, first some of those go that a device has left for a newer one, or that are beyond a phone and a
   * laptop, then the latest of the networks that have most: whoever is back at once disturbs none of those who stay.
   */
  function cutSurplus(): void {
    const most = limiter.most("socketsInAll");
    const surplus = watched.size - most;
    if (surplus <= 0) return;
    limiter.tell("socketsInAll");
    const lines = [...watched.values()].map(({ line }) => line);
    const devices = new Set<string>();
    const ofAccounts = createTally();
    const isSpare = ({ account, udid }: Line) => {
      if (account === "") return false;
      const device = `${account} ${udid}`;
      if (devices.has(device)) return true;
      devices.add(device);
      ofAccounts.add(account, 1);
      return ofAccounts.of(account) > PHONE_AND_LAPTOP;
    };
    const spare = new Set(lines.toReversed().filter(isSpare));
    const others = lines.filter((line) => !spare.has(line));
    const gone = [...spare, ...beyondFairShare(others, () => 1, most)];
    for (const line of gone.slice(0, surplus)) line.cut();
  }

  function add(wire: Wire): void {
    const { sid } = wire.transport;
    const address = addressOf(wire.request);
    const watching = watch(wire, address, limiter, readInTurn);
    const { line } = watching;
    watched.set(sid, watching);
    const names = countedFor(address).map(([name]) => name);
    for (const name of names) open.set(name, (open.get(name) ?? new Set()).add(line));
    wire.once("close", () => {
      watched.delete(sid);
      for (const name of names) {
        const lines = open.get(name);
        if (lines?.delete(line) && lines.size === 0) open.delete(name);
      }
    });
  }

  /** Cuts the oldest line of whoever has most, if those are more than `enough`. */
  function cutOneOfMany(
    lines: readonly Line[],
    ownerOf: (line: Line) => string,
    enough: number,
  ): boolean {
    const counts = createTally();
    let most = 0;
    for (const line of lines) {
      counts.add(ownerOf(line), 1);
      most = Math.max(most, counts.of(ownerOf(line)));
    }
    if (most <= enough) return false;
    lines.find((line) => counts.of(ownerOf(line)) === most)?.cut();
    return true;
  }

  /** Who has more lines than devices, or more devices than most, could keep out all who share his address. */
  const makeWay = (lines: readonly Line[]): boolean =>
    cutOneOfMany(lines, ({ account, udid }) => `${account} ${udid}`, 1) ||
    cutOneOfMany(lines, ({ account }) => account, PHONE_AND_LAPTOP);

  /**
   * Whoever has shown no token that is good makes way, or anybody could keep out all who share his address. So does a
   * device that has lost its account. Each has some seconds first, however fast others come, or no slow phone would ever
   * get in.
   */
  function hasPlace(name: string, part: number): boolean {
    const lines = [...(open.get(name) ?? [])];
    const most = limiter.most("socketsByAddress") / part;
    const newcomers = lines.filter(({ isTrusted }) => !isTrusted);
    const others = lines.filter(({ isTrusted }) => isTrusted);
    if (others.length >= most && !makeWay(others)) return false;
    if (lines.length >= most * WITH_NEWCOMERS) newcomers[0]?.cut();
    return true;
  }

  /** Whoever asks for a socket that nobody serves would wait for ever. */
  function endStray({ url = "" }: IncomingMessage, stream: Duplex): void {
    if (!paths.some((path) => url.startsWith(`${path}/`))) stream.destroy();
  }

  /** Where WebSockets are blocked, each request that goes on with a line says its length first. */
  async function mayGoOn({ url = "", method, headers, socket }: IncomingMessage): Promise<boolean> {
    const { searchParams: query } = new URL(url, "http://localhost");
    // The form for browsers of old escapes its packets, so they would be decoded in one go.
    if (query.has("j")) return false;
    const sids = query.getAll("sid");
    if (sids.length > 0 && headers.upgrade) return false;
    if (method === "POST") for (const sid of sids) await watched.get(sid)?.allRead();
    if (socket.destroyed) return false;
    if (method !== "POST") return true;
    const bytes = Number(headers["content-length"] ?? Number.POSITIVE_INFINITY);
    return sids.length > 0 && sids.every((sid) => watched.get(sid)?.mayRead(bytes));
  }

  function mayOpen(request: IncomingMessage): boolean {
    const places = countedFor(addressOf(request));
    if (places.every(([name, part]) => hasPlace(name, part))) return true;
    limiter.tell("socketsByAddress");
    return false;
  }

  /**
   * Whoever comes too fast waits in line. Turned away, he would be back at once, and nobody else who shares his address
   * would get in but by chance.
   */
  function keepPace(address: string, { socket }: IncomingMessage): Promise<void> {
    const network = networkOf(address);
    const gate = gates.get(network) ?? createFairQueue(1);
    gates.set(network, gate);
    return gate.run([address], async () => {
      while (socket.readable && !limiter.hasLeft("socketOpeningsByAddress", address)) {
        await delay(LOOK_AGAIN_AFTER, undefined, { ref: false });
      }
      if (socket.readable) limiter.count("socketOpeningsByAddress", address);
    });
  }

  /** Resolves when whoever comes from there is next. Networks take turns, and the addresses in each. */
  function turnToEnter(address: string): Promise<void> {
    const network = networkOf(address);
    return arrivals.run([network, address], () => turnToGreet(network));
  }

  /** False at once where there are too many: each takes a connection, and whatever else their neighbours do needs one. */
  async function waitToOpen(address: string, request: IncomingMessage): Promise<boolean> {
    const counted = countedFor(address);
    const wantedFor = (name: string, part: number) =>
      awaiting.of(name) + (open.get(name)?.size ?? 0) * part;
    const most = limiter.most("socketsWantedByAddress");
    if (counted.some(([name, part]) => wantedFor(name, part) >= most)) {
      limiter.tell("socketsWantedByAddress");
      return false;
    }
    for (const [name, part] of counted) awaiting.add(name, part);
    try {
      await keepPace(address, request);
      await turnToEnter(address);
    } finally {
      for (const [name, part] of counted) awaiting.add(name, -part);
    }
    return true;
  }

  return {
    turnToEnter,

    /** The one way to serve sockets on the port: each of their lines is watched. */
    serve(server: HttpServer, options: ServingOptions): Server {
      if (paths.length === 0) server.on("upgrade", endStray);
      paths.push(options.path);
      const io = new Server(server, {
        ...options,
        serveClient: false,
        cors: { origin: "*" },
        pingInterval: PING_EVERY_SECONDS * SECOND,
        // The app polls only where it has just failed to open a WebSocket.
        allowUpgrades: false,
        wsEngine: SocketServer,
        // Each server of sockets would end what waits for another one, and keep it in mind until then.
        destroyUpgrade: false,
        async allowRequest(request, decide) {
          // Without a listener, a line that breaks meanwhile would end the process.
          if (request.headers.upgrade) request.socket.on("error", () => {});
          const isNext = await waitToOpen(addressOf(request), request);
          if (!request.socket.readable) return void request.socket.destroy();
          if (isNext && mayOpen(request)) decide(null, true);
          else decide(NETWORK_FULL, false);
        },
      });
      io.engine.on("connection", add);
      // The port listens a moment longer than we serve, and apps reconnect at once.
      io.engine.use((_request: IncomingMessage, response: ServerResponse, next: () => void) => {
        if (!isStopped) return next();
        response.writeHead(503, { connection: "close" });
        response.end();
      });
      io.engine.use(
        async (request: IncomingMessage, response: unknown, next: (error?: Error) => void) => {
          try {
            // Whoever wants a WebSocket waits for that in a line of its own.
            if (response instanceof ServerResponse) {
              const address = addressOf(request);
              await requests.run([networkOf(address), address], () => nextRound());
            }
            next((await mayGoOn(request)) ? undefined : new Error("Not read"));
          } catch (error) {
            // Nobody waits for this, so it would end the server.
            settings.reportFault("Answering a line's request", error);
            request.socket.destroy();
          }
        },
      );
      return io;
    },

    /** The line below the socket; nothing once that has closed. */
    under: (socket: Socket) => watched.get(socket.conn.transport.sid)?.line,

    /** From now on no socket is let in. */
    stop(): void {
      isStopped = true;
      clearInterval(clock);
    },
  };
}
