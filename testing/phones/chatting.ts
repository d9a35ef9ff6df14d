import type { Settings } from "@server/settings";
import { expect, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { ECallType, EMsgTypes, EScoketEvents, ESocketChatConfigEvents } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import type { TestServer } from "../network/server";
import type { Account } from "./accounts";
import { type Messenger, openFriends, openMessenger, openServer } from "./messenger";

export async function load() {
  const { messagesService, messageGroupSrv } = await import("@/messaging");
  const { sendText } = await import("@/messaging/send/text");
  const { getUniqueMessageTime } = await import("@/core/time/clock");
  const { controlPorts } = await import("@/messaging/control/ports");
  return { controlPorts, messagesService, messageGroupSrv, sendText, getUniqueMessageTime };
}

/** A phone that writes and reads messages. */
export type Chatter = Messenger<Awaited<ReturnType<typeof load>>>;

export const eventually = <T>(read: () => T) => expect.poll(read);

export const openChatter = (server: TestServer, name: string): Promise<Chatter> =>
  openMessenger(server, name, { load });

/** A server, and two contacts who are connected to it. */
export async function twoFriends(settings?: Partial<Settings>) {
  const server = await openServer(settings);
  return { server, ...(await openFriends(server, { load })) };
}

export const chatOf = (a: Account, b: Account) => createChatID(a.userNumber, b.userNumber);

/** In the order of storing. */
export async function rowsOf(phone: Chatter, partner: Account): Promise<MessageRecord[]> {
  const rows = await phone.dbService.getMessagebyChatId(chatOf(phone, partner));
  return rows.toSorted((one, other) => one.id - other.id);
}

export async function textsOf(phone: Chatter, partner: Account): Promise<string[]> {
  const rows = await rowsOf(phone, partner);
  return rows.filter(({ type }) => type === EMsgTypes.text).map(({ content }) => content);
}

export async function rowWith(phone: Chatter, partner: Account, content: string) {
  return (await rowsOf(phone, partner)).find((row) => row.content === content);
}

/** Sends a text, or what else is nothing but text, and gives its row once the server has taken it. */
export async function say(
  from: Chatter,
  to: Account,
  text: string,
  type?: EMsgTypes,
): Promise<MessageRecord> {
  await from.sendText({ to: to.userNumber, text, type });
  await eventually(() => rowWith(from, to, text)).toMatchObject({ isMsgSent: true });
  const row = await rowWith(from, to, text);
  if (!row) throw new Error(`"${text}" wasn't stored`);
  return row;
}

export function waitingOn(server: TestServer, { userNumber, device }: Messenger) {
  return server.store.inbox.waitingFor({ account: userNumber, udid: device.info.uniqueId });
}

/** Once the phone has dealt with all that the server holds for it. */
export function caughtUp(server: TestServer, phone: Messenger): Promise<void> {
  return eventually(() => waitingOn(server, phone)).toEqual([]);
}

/** Once the server has taken all that the phone has to tell. */
export function allTold({ dbService, userNumber }: Messenger): Promise<void> {
  return eventually(() => dbService.getPendingSocketEvents(userNumber)).toEqual([]);
}

/** Once none of them has anything left to tell or to take in, be it that the others have taken something in. */
export async function allQuiet(server: TestServer, ...phones: Messenger[]): Promise<void> {
  for (const phone of [...phones, ...phones]) {
    await caughtUp(server, phone);
    await allTold(phone);
  }
}

/** Connects with the server's list of chats still to be merged, as it is for a while when it is long. */
export async function goOnlineUnmerged({ transportPorts, goOnline, transport }: Messenger) {
  let merge = () => {};
  const held = new Promise<void>((resolve) => {
    merge = resolve;
  });
  const merging = vi.spyOn(transportPorts, "earlierTurnsEnded").mockReturnValueOnce(held);
  await goOnline();
  await eventually(() => merging.mock.calls.length).toBe(1);
  return function finishMerge(): Promise<void> {
    merge();
    return transport.conversationsMerged();
  };
}

/** Has the server know of a call that was answered, and gives its id. */
export function noteCall({ store }: TestServer, caller: Account, receiver: Account): string {
  const names = { callerName: caller.userName, receiverName: receiver.userName };
  const parties = { caller: caller.userNumber, receiver: receiver.userNumber };
  return store.calls.add({
    ...parties,
    ...names,
    pushId: "CALL_noted",
    isAudioCall: true,
    status: ECallType.COMPLETE,
  });
}

async function sealFor(from: Chatter, to: Account, content: unknown): Promise<string> {
  const secretKey = await from.cryptoService.getSharedSecretKey({
    myPrivateKey: from.privateKey,
    otherUserPublicKey: to.publicKey,
  });
  const message = typeof content === "string" ? content : JSON.stringify(content);
  return from.cryptoService.encryptMessage({ message, secretKey });
}

export interface HandMade {
  type: string;
  /** Travels as it is, a list or record as JSON. */
  content?: unknown;
  /** Content that travels encrypted. */
  sealed?: unknown;
  [field: string]: unknown;
}

/** An envelope as the app would make it, but for what `message` and `outside` say. */
export async function envelopeFor(from: Chatter, to: Account, message: HandMade, outside = {}) {
  const { sealed, content: plain = "", ...fields } = message;
  const text = typeof plain === "string" ? plain : JSON.stringify(plain);
  const content = sealed === undefined ? text : await sealFor(from, to, sealed);
  const created = String(message.created ?? from.getUniqueMessageTime());
  const conversationId = chatOf(from, to);
  const usual = { conversationId, created, id: created, time: created, messageType: "normal" };
  return {
    type: ESocketChatConfigEvents.CREATE,
    from: from.userNumber,
    to: to.userNumber,
    conversationId,
    message: { ...usual, user: from.userNumber, content, ...fields },
    ...outside,
  };
}

/** Sends past the app's own rules, and gives the server's answer. */
export async function sendByHand(from: Chatter, to: Account, message: HandMade, outside = {}) {
  const envelope = await envelopeFor(from, to, message, outside);
  return from.socketService.askServer(EScoketEvents.chatConfig, envelope);
}
