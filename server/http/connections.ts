/** How many connections an address may have, and how long one may take over a request. */
import { IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { Socket } from "node:net";
import proxyAddress from "@fastify/proxy-addr";
import type { Context } from "../context";
import { SECOND } from "../time";
import { createBodies, hurry } from "./bodies";

/** Passed to Node, which looks for connections whose request has no end to its head. */
export const HEAD_DEADLINES = {
  headersTimeout: 15 * SECOND,
  connectionsCheckingInterval: 5 * SECOND,
};

interface Caller {
  address: string;
  connections: Set<Socket>;
  /** Connections on which nothing is being answered, the longest idle first. */
  idle: Set<Socket>;
}

/** Under TLS, a request's socket isn't the one that was connected. */
const endOf = ({ remoteAddress, remotePort }: Socket) => `${remoteAddress} ${remotePort}`;

/** Call this once all else listens to `server`, so that no request is answered unseen. */
export function watchConnections(
  server: Server,
  { settings, limiter, addressOf }: Pick<Context, "settings" | "limiter" | "addressOf">,
): void {
  const isProxy = proxyAddress.compile(settings.trustedProxies);
  const callers = new Map<string, Caller>();
  const byEnd = new Map<string, { socket: Socket; caller: Caller }>();
  const bodies = createBodies();

  /** Closes the longest idle connection, so one who opens many keeps out none who share his address. */
  function makeRoom({ address, idle }: Caller): boolean {
    const [longestIdle] = idle;
    if (!longestIdle) return bodies.giveUpOne(address);
    idle.delete(longestIdle);
    longestIdle.destroy();
    return true;
  }

  function add(socket: Socket): void {
    // A proxy has a connection for each of its own callers.
    if (isProxy(socket.remoteAddress ?? "", 0)) return;
    const address = addressOf(new IncomingMessage(socket));
    const caller = callers.get(address) ?? { address, connections: new Set(), idle: new Set() };
    if (caller.connections.size >= limiter.most("connectionsByAddress")) {
      limiter.tell("connectionsByAddress");
      if (!makeRoom(caller)) {
        socket.destroy();
        return;
      }
    }
    const end = endOf(socket);
    callers.set(address, caller);
    byEnd.set(end, { socket, caller });
    caller.connections.add(socket);
    caller.idle.add(socket);
    socket.once("close", () => {
      byEnd.delete(end);
      caller.connections.delete(socket);
      caller.idle.delete(socket);
      if (caller.connections.size === 0) callers.delete(address);
    });
  }

  /** Marks the request's connection as busy. What this returns marks it idle again. */
  function occupy(request: IncomingMessage): () => void {
    const known = byEnd.get(endOf(request.socket));
    if (!known) return () => {};
    const { socket, caller } = known;
    caller.idle.delete(socket);
    const forgetBody = bodies.add(caller.address, request);
    return () => {
      forgetBody();
      if (!socket.destroyed) caller.idle.add(socket);
    };
  }

  server.on("connection", add);
  server.on("upgrade", occupy);
  server.on("request", (request: IncomingMessage, response: ServerResponse) => {
    response.once("close", occupy(request));
    hurry(request);
  });
}
