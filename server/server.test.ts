import { once } from "node:events";
import { readdir, writeFile } from "node:fs/promises";
import { connect } from "node:net";
import { join } from "node:path";
import { takeFaults } from "@testing/faults";
import { startTestServer, type TestServer } from "@testing/network/server";
import { signUpRaw } from "@testing/raw/rawApi";
import { io } from "socket.io-client";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { createHash } from "@/wire/digest";
import { startServer } from "./server";
import { readSettings } from "./settings";

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());

test("it stops under an open socket, and comes back with its accounts and tokens", async () => {
  const ada = await signUpRaw(server, "Ada");
  const socket = io(server.url, {
    path: "/bridge",
    transports: ["websocket"],
    reconnection: false,
  });
  await new Promise<void>((resolve) => socket.on("connect", resolve));
  await server.restart();
  socket.close();
  expect(await ada.read("GET users", undefined, "userName")).toBe("Ada");
  expect((await fetch(`${server.url}/`)).status).toBe(200);
});

test("a request whose sender has hung up is finished before the server stops", async () => {
  const slow = await startTestServer({ hashCost: 15 });
  onTestFinished(() => slow.stop());
  const { token, number, password } = await signUpRaw(slow, "Ada");

  const change = { Password: await createHash("new"), CurrentPassword: password };
  const body = JSON.stringify(change);
  const head = (endpoint: string, length: number) =>
    `${endpoint} HTTP/1.1\r\nHost: a\r\nAuthorization: Bearer ${token}\r\nContent-Type: application/json\r\nContent-Length: ${length}\r\n\r\n`;
  const line = connect(slow.port, "127.0.0.1");
  // The answer to the first says that the second has begun.
  line.write(head("GET /", 0) + head("POST /v9/api/users/changepassword", body.length) + body);
  await once(line, "data");
  line.destroy();
  await slow.restart();
  expect(slow.store.accounts.get(number).profile.isPsdChange).toBe(true);
});

test("what a killed server has left half written goes, even if nothing else can be cleared out", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  await server.restart();
  vi.spyOn(server.store, "sweep").mockImplementationOnce(() => {
    throw new Error("The disk is full");
  });
  const folder = join(server.dataFolder, "files");
  await writeFile(join(folder, "half.part"), "");
  vi.advanceTimersByTime(5 * 60_000);
  await expect.poll(() => readdir(folder)).toEqual([]);
  expect(takeFaults()).toHaveLength(1);
});

test("what waits for phones outlasts a clock that is a month ahead for a moment", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  await server.restart();
  const sweep = vi.spyOn(server.store, "sweep");
  const now = Date.now();
  vi.setSystemTime(now + 30 * 24 * 3_600_000);
  vi.advanceTimersByTime(5 * 60_000);
  vi.setSystemTime(now + 6 * 60_000);
  expect(sweep).not.toHaveBeenCalled();
  vi.advanceTimersByTime(5 * 60_000);
  await expect.poll(() => sweep.mock.calls.length).toBe(1);
});

test("what keeps it from starting is said, with the setting that helps", async () => {
  const { dataFolder, port } = server;
  const file = join(dataFolder, "a-file");
  await writeFile(file, "");
  const usual = { YARVO_SITE: "none", YARVO_PORT: "0", YARVO_DATA: join(dataFolder, "second") };
  const start = async (environment: Record<string, string>) =>
    startServer(readSettings({ ...usual, ...environment }));

  await expect(start({ YARVO_PORT: String(port) })).rejects.toThrow(/is in use.*YARVO_PORT/);
  await expect(start({ YARVO_DATA: join(file, "data") })).rejects.toThrow(/YARVO_DATA/);
  await expect(start({ YARVO_SITE: dataFolder })).rejects.toThrow(/npm run build.*YARVO_SITE/);
  await expect(start({ YARVO_PORT: "many" })).rejects.toThrow(/YARVO_PORT/);
  await expect(start({ YARVO_TLS_CERT: file })).rejects.toThrow(/YARVO_TLS_KEY/);
  await expect(start({ YARVO_TURN_URLS: "turn:a.example" })).rejects.toThrow(/YARVO_TURN_SECRET/);
  await expect(start({ YARVO_RELAY_ADDRESS: "203.0.113.9" })).rejects.toThrow(/RELAY_ADDRESS/);
  await writeFile(join(usual.YARVO_DATA, "group-keys.secret"), "");
  await expect(start({})).rejects.toThrow(/group-keys.*damaged/);
  // Another folder would have no accounts in it.
  await writeFile(join(usual.YARVO_DATA, "yarvo.db"), "damaged");
  await expect(start({})).rejects.toThrow(/not a database.*restore a copy/);
});
