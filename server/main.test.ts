/*
 * Runs the server as a real child process and checks how signals end it, by its exit code, its
 * backups folder and its database. Each test starts from the same busy state: a signed-up account,
 * a connected socket and an upload stuck halfway. The starter hands over a promise for the exit,
 * made before any signal is sent, so that a quick end can't be missed.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readdir, rm, stat } from "node:fs/promises";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { signUpRaw } from "@testing/raw/rawApi";
import { io } from "socket.io-client";
import { expect, onTestFinished, test } from "vitest";
import { z } from "zod";
import { objectAddress, objectHeaders } from "@/wire/objects";
import { openStore } from "./store";

const sessionShape = z.object({
  accessKeyId: z.string(),
  secretAccessKey: z.string(),
  sessionToken: z.string(),
  bucketName: z.string(),
  directoryName: z.string(),
});

/** The server as its operator runs it, with a socket open and half a backup under way. */
async function startBusyServer(options: string[] = []) {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-main-"));
  // Port 0 lets the system pick a free one, which is read from the server's output further down.
  const env = { YARVO_PORT: "0", YARVO_SITE: "none", YARVO_HASH_COST: "4", YARVO_DATA: folder };
  const server = spawn(process.execPath, ["--import", "tsx", ...options, "server/main.ts"], {
    env: { ...process.env, ...env },
    stdio: ["ignore", "pipe", "inherit"],
  });
  onTestFinished(async () => {
    server.kill("SIGKILL");
    await rm(folder, { recursive: true });
  });
  let said = "";
  // Leaving the loop would otherwise destroy the stream, and the server's later output would meet
  // a closed pipe.
  for await (const text of server.stdout.iterator({ destroyOnReturn: false })) {
    said += text;
    // These words end the announcement, so the port has been printed by then and the signal
    // handlers are in place.
    if (said.includes("stops it")) break;
  }
  const url = `http://127.0.0.1:${/localhost:(\d+)/.exec(said)?.[1]}`;
  const ada = await signUpRaw({ url });
  const socket = io(url, { path: "/bridge", transports: ["websocket"], reconnection: false });
  onTestFinished(() => void socket.close());
  await new Promise<void>((resolve) => socket.on("connect", resolve));

  const session = await ada.ask("POST /api/generate/aws", { CurrentPassword: ada.password });
  const { accessKeyId, secretAccessKey, directoryName, ...rest } = sessionShape.parse(session.data);
  const keys = { ...rest, accessKey: accessKeyId, secretKey: secretAccessKey };
  // Eight bytes are promised and four are written, so the server keeps waiting for the rest.
  const upload = request(objectAddress(url, rest.bucketName, `${directoryName}/a`), {
    method: "PUT",
    headers: { ...objectHeaders(keys), "Content-Length": 8 },
  });
  // The server's end breaks this request off, and an error event without a listener would throw in
  // the test process.
  upload.on("error", () => {});
  upload.write("half");
  const backups = () => readdir(join(folder, "backups"));
  await expect.poll(backups).toHaveLength(1);
  return { server, folder, backups, ada, ended: once(server, "exit") };
}

test("a signal ends it in good order, whatever is under way", async () => {
  const { server, folder, backups, ada, ended } = await startBusyServer();
  // The same signal twice within ECHO_MS counts as one, so the exit code stays 0.
  server.kill("SIGINT");
  // npm's own copy of the same Ctrl+C.
  server.kill("SIGINT");
  expect(await ended).toEqual([0, null]);
  expect(await backups()).toEqual([]);
  // The log is empty: all of it has gone into the database itself.
  expect((await stat(join(folder, "yarvo.db-wal"))).size).toBe(0);
  const store = openStore(folder);
  expect(store.accounts.find(ada.number)?.state).toBe("active");
  store.close();
});

test("a second signal ends it at once", async () => {
  const { server, backups, ended } = await startBusyServer();
  server.kill("SIGTERM");
  server.kill("SIGINT");
  // Another signal is no echo, however soon it comes: the server exits with 1 at once, and the
  // half backup stays behind.
  expect(await ended).toEqual([1, null]);
  expect(await backups()).toHaveLength(1);
});

test("a promise that fails and that nobody waits for doesn't end it", async () => {
  // Loaded ahead of the server, this module turns SIGUSR2 into a rejection that nobody handles.
  const failing = "data:text/javascript,process.on('SIGUSR2', async () => { throw 'Nothing' })";
  const { server, ada, ended } = await startBusyServer(["--import", failing]);
  server.kill("SIGUSR2");
  await ada.read("GET users");
  server.kill("SIGTERM");
  expect(await ended).toEqual([0, null]);
});
