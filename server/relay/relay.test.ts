/*
 * Starts the built-in relay on the loopback address and talks to it over real UDP, with the
 * `turn-server` package as the client. A new relay goes up before each test on a port that the
 * system picks; the helpers read it from the shared `relay` when they are called, so a test may
 * put another in its place midway. Sockets that the helpers open go into `toClose` and are closed
 * before the relay stops. One test goes through `startRelay` instead, with the settings of an
 * outside relay.
 */
import { createHmac } from "node:crypto";
import { createSocket, type Socket as UdpSocket } from "node:dgram";
import { once } from "node:events";
import { connect } from "node:net";
import { type Address, connect as connectToRelay, type Socket } from "turn-server";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { readSettings } from "../settings";
import { startRelay } from ".";
import { type BuiltInRelay, startBuiltInRelay } from "./builtIn";
import { credentialsFor, userIn } from "./credentials";

const SECRET = "a secret";
const HERE = "127.0.0.1";
const RELAYED_ADDRESS = 0x16;

let relay: BuiltInRelay;
let toClose: { close(): void }[];

beforeEach(async () => {
  toClose = [];
  relay = await startBuiltInRelay({ address: HERE, port: 0, secret: SECRET, onError: () => {} });
});

afterEach(async () => {
  // The junk test fakes `setTimeout`, which would otherwise last into the closing below and the
  // next test.
  vi.useRealTimers();
  for (const it of toClose) it.close();
  await relay.stop();
});

interface Phone {
  client: Socket;
  /** Where others reach the phone; null when the relay has refused. */
  address: Address | null;
}

/**
 * Resolves for a refusal as well, with a null address, so a test can compare both outcomes. The
 * client asks only after "connect".
 */
function allocate(username: string, password: string, options = {}): Promise<Phone> {
  const client = connectToRelay(`turn:${HERE}:${relay.port}`, { username, password });
  toClose.push(client);
  return new Promise((resolve) => {
    client.on("connect", () => client.allocate(options));
    client.on("allocate:success", (reply) =>
      resolve({ client, address: reply.getAttribute(RELAYED_ADDRESS) }),
    );
    client.on("allocate:error", () => resolve({ client, address: null }));
  });
}

function phone(account: string): Promise<Phone> {
  // No URLs are needed, since only the name and the password are used here.
  const { username, credential } = credentialsFor([], SECRET, account);
  return allocate(username, credential);
}

async function localService(): Promise<{ socket: UdpSocket; address: Address; heard: string[] }> {
  const socket = createSocket("udp4").bind(0, HERE);
  toClose.push(socket);
  await once(socket, "listening");
  const heard: string[] = [];
  socket.on("message", (message) => heard.push(message.toString()));
  return { socket, address: { ip: HERE, port: socket.address().port }, heard };
}

test("it serves only those to whom the server gave credentials", async () => {
  expect((await phone("111111111")).address?.ip).toBe(HERE);
  // In a plain object, an inherited property such as `constructor` would pass for a user's password.
  expect((await allocate("constructor", String(Object))).address).toBeNull();
  // The name has the right form and a date far ahead, so it is the password that fails: it isn't
  // the HMAC of the name.
  expect((await allocate("9999999999:111111111", "guessed")).address).toBeNull();
});

test("it passes packets on between its phones, and to nothing else on the host", async () => {
  const [ada, bob, service] = [
    await phone("111111111"),
    await phone("222222222"),
    await localService(),
  ];
  const heard: string[] = [];
  bob.client.on("data", (_from, data) => heard.push(Buffer.from(data).toString()));
  if (!ada.address || !bob.address) throw new Error("Both should have an address");

  // Resolves on success and error alike. A permission covers a whole IP address, and all three
  // share one here, so Ada's permission for Bob covers the service too. What holds her packet back
  // is the relay's check of the port.
  const allow = ({ client }: Phone, peer: Address) =>
    new Promise((resolve) => {
      client.on("create_permission:success", resolve);
      client.on("create_permission:error", resolve);
      client.createPermission(peer);
    });
  await allow(bob, ada.address);
  await allow(ada, bob.address);
  // The packet that mustn't arrive goes first, so it has had its chance by the time Bob has his.
  ada.client.send(service.address, Buffer.from("to the service"));
  ada.client.send(bob.address, Buffer.from("to Bob"));
  await expect.poll(() => heard).toEqual(["to Bob"]);
  expect(service.heard).toEqual([]);
});

test("an account gets no more by other credentials, and what it gives back it gets again", async () => {
  const until = Math.floor(Date.now() / 1000) + 1000;
  const user = userIn(credentialsFor([], SECRET, "111111111").username);
  // Makes credentials by hand, as `credentialsFor` gives one name for a whole day. Each index
  // moves the end by a second: 50 names, one user behind the colon.
  const tryFor = (index: number, options = {}) => {
    const name = `${until + index}:${user}`;
    const password = createHmac("sha1", SECRET).update(name).digest("base64");
    return allocate(name, password, options);
  };
  // With `evenPort`, the relay would hold a second port for the same phone.
  expect((await tryFor(0, { evenPort: true })).address).toBeNull();
  // Of 50 at once, 48 get an address. The refusal above has taken no place, or it would be 47.
  const phones = await Promise.all(Array.from({ length: 50 }, (_, index) => tryFor(index)));
  expect(phones.filter(({ address }) => address)).toHaveLength(48);
  expect((await phone("222222222")).address).not.toBeNull();

  // Its types name another argument than it takes.
  for (const { client } of phones) Reflect.apply(client.refresh, client, [0]);
  // A refresh with a lifetime of 0 gives the allocation back. The relay hears of it a little
  // later, hence the poll; a refused try takes no place.
  await expect.poll(async () => (await phone("111111111")).address).not.toBeNull();
});

test("many accounts of one address leave the others room to call", async () => {
  await relay.stop();
  const onError = () => {};
  relay = await startBuiltInRelay({
    ...{ address: HERE, port: 0, secret: SECRET, mostBehindAddress: 3, onError },
  });
  const phones = [];
  // One after another, so that it is certain which is refused. Each account holds a single
  // allocation, so the fourth fails by the address: 3 is not below 3.
  for (const account of ["1", "2", "3", "4"]) phones.push(await phone(account));
  expect(phones.map(({ address }) => address !== null)).toEqual([true, true, true, false]);
  // Its types name another argument than it takes.
  for (const { client } of phones.slice(0, 1)) Reflect.apply(client.refresh, client, [0]);
  await expect.poll(async () => (await phone("5")).address).not.toBeNull();
});

test("junk neither ends it, nor locks anybody out, nor stays in memory", async () => {
  // Has to come before the first packet, as the relay sets its timer when a client appears.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const stranger = await localService();
  const junk = [Buffer.alloc(0), Buffer.from("GET /"), Buffer.alloc(1400, 0x40), Buffer.alloc(20)];
  for (const packet of junk) stranger.socket.send(packet, relay.port, HERE);
  const stranger2 = await localService();
  stranger2.socket.send("junk", relay.port, HERE);
  // Clients are counted by their sender: four packets from one socket and one from another make
  // two.
  await expect.poll(relay.countClients).toBe(2);
  expect((await phone("111111111")).address).not.toBeNull();
  // The five seconds that a client has to allocate. Both strangers go, and the phone stays for its
  // allocation.
  vi.advanceTimersByTime(5000);
  expect(relay.countClients()).toBe(1);
});

test("another relay is named to phones in its place, with credentials of its own secret", async () => {
  const YARVO_TURN_URLS = "turn:a.example, turns:b.example:5349";
  // Hides the shared `relay`. This one opens no socket, so it needs no stopping.
  const relay = await startRelay(readSettings({ YARVO_TURN_URLS, YARVO_TURN_SECRET: SECRET }));
  const [server] = relay.serversFor("111111111");
  expect(server?.urls).toEqual(["turn:a.example", "turns:b.example:5349"]);
  const userOf = (account: string) => relay.serversFor(account)[0]?.username.split(":")[1];
  expect(userOf("111111111")).toBe(server?.username.split(":")[1]);
  expect(userOf("222222222")).not.toBe(userOf("111111111"));
  // It travels in the clear.
  expect(server?.username).not.toContain("111111111");
  const credential = createHmac("sha1", SECRET)
    .update(server?.username ?? "")
    .digest("base64");
  expect(server?.credential).toBe(credential);
});

test("it doesn't listen for TCP", async () => {
  // As the awaited event is the error itself, `once` resolves with it; the `catch` brings a
  // rejection into the same form.
  const [error] = await once(connect(relay.port, HERE), "error").catch((refusal) => [refusal]);
  expect(error.code).toBe("ECONNREFUSED");
});
