/** How many connections an address or a network may have, and how long one may take over a request. */
import { IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { Socket } from "node:net";
import proxyAddress from "@fastify/proxy-addr";
import type { Context } from "../context";
import { countedFor, networkOf } from "../security/address";
import { SECOND } from "../time";
import { passInPieces } from "./reading";
import { createTransfers, hurry } from "./transfers";

/** Passed to Node, which looks for connections whose request has no end to its head. */
export const HEAD_DEADLINES = {
  headersTimeout: 15 * SECOND,
  connectionsCheckingInterval: 5 * SECOND,
};

/** In milliseconds. On a new connection a request follows at once, but may have to wait until it is read. */
const SOON = 250;

interface Caller {
  /** An address, or a network. */
  name: string;
  connections: Set<Socket>;
  /** Since when nothing is being answered on a connection, the longest idle first. */
  idle: Map<Socket, number>;
}

interface Known {
  socket: Socket;
  address: string;
  among: Caller[];
}

/** Under TLS, a request's socket isn't the one that was connected. */
const endOf = ({ remoteAddress, remotePort }: Socket) => `${remoteAddress} ${remotePort}`;

/** Call this once all else listens to `server`, so that no request is answered unseen. */
export function watchConnections(
  server: Server,
  { settings, limiter, addressOf, store, readInTurn }: Context,
): void {
  const isProxy = proxyAddress.compile(settings.trustedProxies);
  const callers = new Map<string, Caller>();
  const byEnd = new Map<string, Known>();
  const transfers = createTransfers(store);

  /** Closes the longest idle connection, so one who opens many keeps out none who share his address. */
  function makeWay({ name, idle }: Caller): boolean {
    const [longest] = idle;
    const isIdle = longest !== undefined && performance.now() - longest[1] > SOON;
    if (!isIdle && transfers.giveUpOne(name)) return true;
    if (!longest) return false;
    const [socket] = longest;
    idle.delete(socket);
    socket.destroy();
    return true;
  }

  function add(socket: Socket): void {
    // A proxy has a connection for each of its own callers.
    if (isProxy(socket.remoteAddress ?? "", 0)) return;
    const address = addressOf(new IncomingMessage(socket));
    const most = limiter.most("connectionsByAddress");
    const among: Caller[] = [];
    for (const [name, part] of countedFor(address)) {
      const caller = callers.get(name) ?? { name, connections: new Set(), idle: new Map() };
      among.push(caller);
      if (caller.connections.size * part < most) continue;
      limiter.tell("connectionsByAddress");
      if (!makeWay(caller)) {
        socket.destroy();
        return;
      }
    }
    const end = endOf(socket);
    byEnd.set(end, { socket, address, among });
    for (const caller of among) {
      callers.set(caller.name, caller);
      caller.connections.add(socket);
      caller.idle.set(socket, performance.now());
    }
    socket.once("close", () => {
      byEnd.delete(end);
      for (const { name, connections, idle } of among) {
        connections.delete(socket);
        idle.delete(socket);
        if (connections.size === 0) callers.delete(name);
      }
    });
  }

  /** The request's connection, which is busy from now on. */
  function occupy({ socket }: IncomingMessage): Known | undefined {
    const known = byEnd.get(endOf(socket));
    if (known) for (const { idle } of known.among) idle.delete(known.socket);
    return known;
  }

  /** The connection is idle again once the answer has been given. */
  function follow(request: IncomingMessage, response: ServerResponse): void {
    const known = occupy(request);
    if (!known) return;
    const { socket, address, among } = known;
    const transfer = transfers.add({ address, request, response });
    response.once("close", () => {
      transfer.forget();
      if (!socket.destroyed) for (const { idle } of among) idle.set(socket, performance.now());
    });
  }

  /** A proxy's connections, each of which may bring somebody else's request, take turns like networks. */
  function readInPieces(socket: Socket): void {
    const isOfProxy = isProxy(socket.remoteAddress ?? "", 0);
    const address = isOfProxy ? endOf(socket) : addressOf(new IncomingMessage(socket));
    const reader = {
      network: networkOf(address),
      path: () => [address, endOf(socket)],
      cut: () => socket.destroy(),
    };
    passInPieces(socket, (readSome) => readInTurn(reader, readSome));
    // Until somebody listens, Node's parser takes what comes from the system itself, however much that is.
    socket.on("data", () => {});
  }

  server.on("connection", add);
  server.on(settings.tls ? "secureConnection" : "connection", readInPieces);
  server.on("upgrade", occupy);
  server.on("request", (request: IncomingMessage, response: ServerResponse) => {
    follow(request, response);
    hurry(request);
  });
}
