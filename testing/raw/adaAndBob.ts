/** Two people who speak the socket's protocol themselves. */

import type { Settings } from "@server/settings";
import { afterEach, beforeEach, expect } from "vitest";
import { createChatID } from "@/wire/chatId";
import { startTestServer, type TestServer } from "../network/server";
import { type RawPerson, signUpRaw } from "./rawApi";
import {
  addDevice,
  type Credentials,
  openRawSocket,
  type RawSocket,
  rawEnvelope,
} from "./rawSocket";

export let server: TestServer;
export let ada: RawPerson;
export let bob: RawPerson;
export let chatId: string;
/**
 * What `open` has connected in the current test, so that it can be closed afterwards.
 */
let sockets: RawSocket[];

/** Gives each test of the file a fresh server, with Ada and Bob as strangers on it. */
export function withAdaAndBob(settings: Partial<Settings> = {}): void {
  beforeEach(async () => {
    server = await startTestServer(settings);
    // `Promise.all` keeps the order of its list, so `ada` is Ada even if Bob's sign-up ends first.
    [ada, bob] = await Promise.all([signUpRaw(server, "Ada"), signUpRaw(server, "Bob")]);
    chatId = createChatID(ada.number, bob.number);
    sockets = [];
  });

  afterEach(async () => {
    for (const socket of sockets) socket.close();
    await server.stop();
    // Looked at after the stop, so that an entry logged during the shutdown fails the test too.
    expect(server.logged).toEqual([]);
  });
}

/**
 * Calls `read` again until the matcher passes or time runs out, so the result must be awaited.
 */
export const eventually = (read: () => unknown) => expect.poll(read);

/**
 * Connected, but perhaps not yet handed its batch. Fields in `handshake` replace the device's own,
 * such as its token.
 */
export async function open(device: Credentials, handshake?: object): Promise<RawSocket> {
  const socket = await openRawSocket(server, device, handshake);
  sockets.push(socket);
  return socket;
}

export async function connect(device: Credentials, handshake?: object): Promise<RawSocket> {
  const socket = await open(device, handshake);
  await socket.greeted();
  return socket;
}

/** What the device is handed as its batch when it connects now. */
export async function waitingFor(device: Credentials): Promise<unknown> {
  // What was heard outlives the closing. Without a batch the result is undefined.
  const socket = await connect(device);
  socket.close();
  return socket.payloadsOf("GET_USER_ALL_MESSAGES")[0];
}

export async function heardBy(socket: RawSocket, event: string): Promise<unknown[]> {
  // Without this wait, an empty list could mean that the event is still on its way.
  await socket.settle();
  return socket.payloadsOf(event);
}

export function befriend(): void {
  server.store.contacts.befriend(ada.number, bob.number, "Bob");
  server.store.contacts.befriend(bob.number, ada.number, "Ada");
}

export const link = ({ number }: Credentials) => addDevice(server.store, number, "linked");
/**
 * `fields` change only the inner message: `toBob("5", { id: "7" })` keeps "5" as the envelope's
 * own id.
 */
export const toBob = (created: string, fields = {}) =>
  rawEnvelope(ada.number, bob.number, { created, ...fields });
export const toAda = (created: string, fields = {}) =>
  rawEnvelope(bob.number, ada.number, { created, ...fields });
/**
 * The default is read at each call, so it is the current test's chat.
 */
export const deletion = (id: string, conversationId = chatId) =>
  JSON.stringify([{ id, conversationId }]);
export const creation = (fields = {}) => ({
  type: "CREATE",
  to: bob.number,
  conversation: { chatId, ...fields },
});
export const eventsOf = (socket: RawSocket) => socket.heard.map(({ event }) => event);

export const OK = { status: "ok" };
export const SAVED = { status: "ok", type: "msg_saved" };

/** Somebody else who is a friend of Bob's. */
export async function signUpEve(): Promise<RawPerson> {
  // She stays a stranger to Ada.
  const eve = await signUpRaw(server, "Eve");
  server.store.contacts.befriend(eve.number, bob.number, "Bob");
  server.store.contacts.befriend(bob.number, eve.number, "Eve");
  return eve;
}
