/** Whoever keeps the server busy shuts nobody out who shares his address. */
import { once } from "node:events";
import { connect } from "node:net";
import { startTestServer, type TestServer } from "@testing/network/server";
import { type RawPerson, signUpRaw } from "@testing/raw/rawApi";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Settings } from "../settings";

const CROWD = 100;

async function openServer(settings: Partial<Settings> = {}) {
  const server = await startTestServer({ trustedProxies: [], ...settings });
  // Registered before the sign-ups, so a failure there still stops the server.
  onTestFinished(server.stop);
  return { server, ada: await signUpRaw(server, "Ada"), eve: await signUpRaw(server, "Eve") };
}

/** Each text on a connection of its own, and all at once. */
async function send({ port }: TestServer, texts: string[]): Promise<void> {
  const lines = texts.map(() => connect(port, "127.0.0.1"));
  onTestFinished(() => {
    for (const line of lines) line.destroy();
  });
  // Nothing is written until all are connected. The empty `error` listener stays on, since a reset
  // by the server would otherwise be thrown as an uncaught error, and `resume` discards the
  // answers.
  await Promise.all(lines.map((line) => once(line.on("error", () => {}).resume(), "connect")));
  // `send` returns before anything is answered, so a test that needs an effect has to poll for it.
  for (const [index, line] of lines.entries()) line.write(texts[index] ?? "");
}

const crowdOf = (text: string) => Array.from({ length: CROWD }, () => text);

/**
 * `length` counts characters, which equals the bytes only while the body is ASCII.
 */
const withLength = (body: string) => `Content-Length: ${body.length}\r\n\r\n${body}`;
/**
 * A chunk's size is written in hex: 30 characters are announced as `1e`. The chunk of size 0 ends
 * the body.
 */
const chunked = (body: string) =>
  `Transfer-Encoding: chunked\r\n\r\n${body.length.toString(16)}\r\n${body}\r\n0\r\n\r\n`;

/** With the right password, so nothing ever locks it. */
const guessOf = ({ token, password }: RawPerson, written = withLength) =>
  [
    "POST /api/generate/aws HTTP/1.1\r\nHost: a\r\nContent-Type: application/json",
    `Authorization: Bearer ${token}`,
    written(JSON.stringify({ CurrentPassword: password })),
  ].join("\r\n");

test.each([
  ["chunked", chunked],
  ["with a length", withLength],
])("small bodies %s that wait for a hash keep no neighbour out", async (_, written) => {
  // The hundred bodies would have to average more than 20 KB to use this up.
  const limits = { requestKbByAddress: 2048 };
  const { server, ada, eve } = await openServer({ limits, hashCost: 14 });
  await send(server, crowdOf(guessOf(eve, written)));
  for (let times = 0; times < 10; times++) {
    expect((await ada.ask("GET users")).status).toBe("ok");
  }
});

test("an account's requests take turns with those of its neighbours", async () => {
  const { server, ada, eve } = await openServer();
  const served: string[] = [];
  // Taken before the spy replaces it, or the mock would call itself without end.
  const { whoAdded } = server.store.contacts;
  vi.spyOn(server.store.contacts, "whoAdded").mockImplementation((number) => {
    served.push(String(number));
    // Holds the event loop itself, which a timer would leave free for other requests.
    const until = performance.now() + 5;
    while (performance.now() < until);
    return whoAdded(number);
  });
  const requestOf = ({ token }: RawPerson) =>
    `GET /v9/api/userFriend/asfriend HTTP/1.1\r\nHost: a\r\nAuthorization: Bearer ${token}\r\n\r\n`;
  await send(server, [...crowdOf(requestOf(eve)), requestOf(ada)]);
  // Without this wait `indexOf` could give -1, which passes the check below too. Ada's request is
  // written last, so serving strictly in order of arrival would put her near 100, not below 50.
  await expect.poll(() => served).toContain(ada.number);
  expect(served.indexOf(ada.number)).toBeLessThan(CROWD / 2);
});

test("a stop refuses the guesses that wait", async () => {
  const { server, eve } = await openServer({ hashCost: 14 });
  const judged = vi.spyOn(server.store.secrets, "hashOf");
  await send(server, crowdOf(guessOf(eve)));
  await expect.poll(() => judged.mock.calls.length).toBeGreaterThan(0);
  // Hashes begun before the stop don't count. From here on, fewer than 25 may still begin.
  judged.mockClear();
  await server.pause();
  expect(judged.mock.calls.length).toBeLessThan(CROWD / 4);
});
