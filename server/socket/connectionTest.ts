/*
 * Opens a second Socket.IO endpoint on the shared HTTP server, under its own path, that
 * acknowledges one ping event and hands nothing back. Each handshake first has to pass `mayOpen`,
 * and the engine's connections are also put under `lines`.
 */
import type { Server as HttpServer, IncomingMessage } from "node:http";
import { Server } from "socket.io";
import { CONNECTION_TEST_PATH, CONNECTION_TEST_PING } from "@/wire/socket/connectionTest";
import { PING_EVERY_SECONDS } from "@/wire/socket/line";
import { SECOND } from "../time";
import type { createLines } from "./lines";

const LARGEST_PING = 1024;

/** Answers anybody's pings. No token ever proves good here, so the lines let little through. */
export function serveConnectionTest(
  server: HttpServer,
  lines: ReturnType<typeof createLines>,
  mayOpen: (request: IncomingMessage) => boolean,
): { close(): void } {
  const io = new Server(server, {
    path: CONNECTION_TEST_PATH,
    serveClient: false,
    cors: { origin: "*" },
    maxHttpBufferSize: LARGEST_PING,
    pingInterval: PING_EVERY_SECONDS * SECOND,
    allowUpgrades: false,
    allowRequest: (request, decide) => decide(null, mayOpen(request)),
  });
  lines.attachTo(io.engine);
  io.on("connection", (socket) => {
    socket.on(CONNECTION_TEST_PING, (...given: unknown[]) => {
      const acknowledge = given.at(-1);
      if (typeof acknowledge === "function") acknowledge();
    });
  });
  // Closes the engine alone, which drops these connections; `io.close()` would also stop the HTTP
  // server.
  return { close: () => io.engine.close() };
}
