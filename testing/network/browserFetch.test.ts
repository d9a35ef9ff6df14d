/*
 * Counts how often `fetch` really sends a request, by what a local server recorded before it cut
 * the connection.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setImmediate as nextRound } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";

test("a request is sent again after a kept connection has broken, and not after a new one has", async () => {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(`${request.method} ${request.url}`);
    if (request.url === "/lost") request.socket.destroy();
    else response.end();
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  await (await fetch(url)).text();
  // Only then is the connection free again.
  await nextRound();
  await expect(fetch(`${url}/lost`, { method: "POST", body: "x" })).rejects.toThrow("fetch failed");
  // The GET left its connection open, so the first POST went over that one and was repeated. The
  // repeat had a new connection, whose break is final.
  expect(asked).toEqual(["GET /", "POST /lost", "POST /lost"]);
});
