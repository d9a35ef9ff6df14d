/*
 * Streams plain requests and replies between a caller and the server, and either refuses a
 * WebSocket handshake or leaves it hanging.
 */
import { once } from "node:events";
import { createServer, request } from "node:http";
import type { AddressInfo } from "node:net";
import { onTestFinished } from "vitest";

/** The address of a company's proxy before the server. It passes requests on, and no WebSocket. */
export async function openProxy(
  serverUrl: string,
  { webSockets }: { webSockets: "refused" | "swallowed" },
): Promise<string> {
  const proxy = createServer((asked, answer) => {
    const { url = "", method, headers } = asked;
    // Node brings a handshake here only while nothing listens for `upgrade`.
    if (headers.upgrade) return void answer.writeHead(403).end();
    const passed = request(new URL(url, serverUrl), { method, headers }, (reply) => {
      answer.writeHead(reply.statusCode ?? 0, reply.headers);
      reply.pipe(answer);
    });
    asked.pipe(passed.on("error", () => answer.destroy()));
  });
  // With this listener, the socket stays open without a reply until the test ends, so the caller
  // has to give up by itself.
  if (webSockets === "swallowed") {
    proxy.on("upgrade", (_, socket) => onTestFinished(() => void socket.destroy()));
  }
  await once(proxy.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void proxy.close());
  return `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
}
