/** Phones for the tests of what controls a chat, on one server for each test file. */
import { afterAll, beforeAll } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import { startTestServer, type TestServer } from "../network/server";
import { chatOf, eventually, say, waitingOn } from "./chatting";
import { befriend, type Messenger, noteDevices, openMessenger } from "./messenger";

/**
 * Set in `beforeAll`, so it can be used inside tests and hooks but is still undefined while a test
 * file is being read. Importers see the new value, as an exported `let` is a live binding.
 */
export let server: TestServer;

/**
 * Call it at the top level of a test file or within `describe`, since it registers hooks; `open`
 * and `waitingFor` depend on it.
 */
export function withServer(): void {
  beforeAll(async () => {
    server = await startTestServer();
  });
  // The arrow function reads `server` when the hook runs; at registration there is none yet.
  afterAll(() => server.stop());
}

export const load = async () => ({
  ...(await import("@/messaging")),
  ...(await import("@/core/alerts")),
  ...(await import("@/core/channels")),
  ...(await import("@/core/media/mediaPaths")),
  ...(await import("@/core/time/clock")),
  ...(await import("@/messaging/outbox/control")),
  ...(await import("@/messaging/send/edit")),
  ...(await import("@/messaging/send/erase")),
  ...(await import("@/messaging/send/text")),
  ...(await import("@/messaging/send/timer")),
  ...(await import("@/messaging/control/chats/erasing")),
  ...(await import("@/messaging/control/ports")),
  ...(await import("@/messaging/telling/controlMessage")),
  ...(await import("@/messaging/telling/ownDevices")),
  ...(await import("@/messaging/chats/settings")),
  ...(await import("@/messaging/telling/readSync")),
});
export type Phone = Messenger<Awaited<ReturnType<typeof load>>>;

export const open = (name: string) => openMessenger(server, name, { load });
export const chatOn = (phone: Phone, chatId: string) =>
  phone.dbService.getConversationsbyId(chatId);
export const friendOn = (phone: Phone, of: Phone) =>
  phone.dbService.getFriendByNumber(of.userNumber);

/**
 * Gives the contents in the order in which the database returns them, without sorting.
 */
export async function rowsOn(phone: Phone, chatId: string, type: string = EMsgTypes.text) {
  const rows = await phone.dbService.getMessagebyChatId(chatId);
  return rows.filter((row) => row.type === type).map(({ content }) => content);
}

export const waitingFor = (phone: Phone) => waitingOn(server, phone);

export async function startChat(a: Phone, b: Phone): Promise<string> {
  await befriend(a, b);
  await say(a, b, "hello");
  // `say` waits only for the server. Waiting for the other phone too means that both have the chat
  // when the test begins.
  await eventually(() => rowsOn(b, chatOf(a, b))).toEqual(["hello"]);
  return chatOf(a, b);
}

export async function chattingPair() {
  const ada = await open("Ada");
  const bob = await open("Bob");
  return { ada, bob, chatId: await startChat(ada, bob) };
}

/** A linked device that has its chats and friends, and of which `first` knows. */
export async function linkDevice(first: Phone): Promise<Phone> {
  const second = await first.openSecondDevice();
  // The devices are noted before the new one catches up. Then its chats are awaited, and after
  // them its friends, so that a test can act on either at once.
  await noteDevices(first, second);
  await second.transport.conversationsMerged();
  await second.messagesService.friendsOnSocketSync();
  return second;
}
