/*
 * Fills an account's backup with so many long keys that their listing can't fit into the system's
 * buffers, then asks for it over two raw connections that read nothing. Once the log names the
 * limit by address and one of them has closed, an ordinary request must still get the whole list.
 */
import { once } from "node:events";
import { connect } from "node:net";
import { startTestServer } from "@testing/network/server";
import { signUpRaw } from "@testing/raw/rawApi";
import { expect, onTestFinished, test } from "vitest";
import { objectHeaders, objectListAddress } from "@/wire/objects";

/** More than the system takes off our hands for a reader that is silent. */
const OBJECTS = 15_000;

test("a long answer that nobody takes is cut, and whoever reads gets all of his", async () => {
  const server = await startTestServer({ limits: { unsentKbByAddress: 100 } });
  onTestFinished(server.stop);
  const { store, port, url } = server;
  const { number: account, udid } = await signUpRaw(server);
  // Each key has over 900 characters, so 15,000 of them make a list of more than 13.5 million.
  store.db.run(
    `INSERT INTO backupObjects (account, key, id, size)
     SELECT ?1, ?1 || '/' || value || ?2, value, 1
     FROM json_each(?3)`,
    ...[account, "k".repeat(900), JSON.stringify([...Array(OBJECTS).keys()])],
  );
  const headers = objectHeaders({
    ...store.backupObjects.openSession({ account, udid }),
    bucketName: "",
  });
  const address = objectListAddress(url, "backups", `${account}/`);
  const head = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`);
  const silent = [1, 2].map(() => {
    // Paused before it connects, so that nothing is read and the answer piles up in the server.
    const line = connect(port, "127.0.0.1").pause();
    onTestFinished(() => void line.destroy());
    line.write(`GET ${address.slice(url.length)} HTTP/1.1\r\nHost: a\r\n${head.join("")}\r\n`);
    return line;
  });
  const told = () => server.logged.some((line) => line.includes("UNSENT_KB_BY_ADDRESS"));
  await expect.poll(told, { timeout: 20_000 }).toBe(true);
  // A paused socket wouldn't notice its end, so reading starts only now that the limit has been
  // told.
  await Promise.race(silent.map((line) => once(line.on("error", () => {}).resume(), "close")));
  for (const line of silent) line.destroy();
  const reply = await fetch(address, { headers });
  expect((await reply.json()).keys).toHaveLength(OBJECTS);
});
