import type { Server as HttpServer } from "node:http";
import { CONNECTION_TEST_PATH, CONNECTION_TEST_PING } from "@/wire/socket/connectionTest";
import type { createLines } from "./lines";

const LARGEST_PING = 1024;

/** Answers anybody's pings. No token ever proves good here, so the lines let little through. */
export function serveConnectionTest(
  server: HttpServer,
  lines: ReturnType<typeof createLines>,
): { close(): void } {
  const io = lines.serve(server, { path: CONNECTION_TEST_PATH, maxHttpBufferSize: LARGEST_PING });
  io.on("connection", (socket) => {
    socket.on(CONNECTION_TEST_PING, (...given: unknown[]) => {
      const acknowledge = given.at(-1);
      if (typeof acknowledge === "function") acknowledge();
    });
  });
  return { close: () => io.engine.close() };
}
