/*
 * Runs a phone without the app's screens, and times how it catches up on waiting messages against
 * plain decrypting and inserting. The phone starts as the module loads, and every function awaits
 * that same promise. Senders have to be signed up before their messages can be caught up on, as
 * this stores their keys and opens their chats. Both timed functions write to the same messages
 * table, so catching up is checked by the difference in its count and not by the total.
 */
import { loadLowerFloors, register } from "@testing/registration";
import { installDevice } from "@/device";
import { openBrowserDevice } from "@/device/browser";
import { createChatID } from "@/wire/chatId";
import { withoutChangeLog } from "../bareEngine";

export interface Sender {
  userNumber: string;
  secretKey: string;
}

export interface Sealed extends Sender {
  created: string;
  content: string;
}

/** The bare side commits in lots as large as the app's. */
const LOT = 250;

async function startPhone() {
  const device = await openBrowserDevice();
  // The device is installed before the imports below load their modules, and the rooms are wired
  // before the account is registered.
  installDevice(device);
  const client = { ...(await loadLowerFloors()), device };
  (await import("@/app/wiring")).wireRooms();
  const { userNumber } = await register(client);
  return {
    ...client,
    ...(await import("@/core/store")),
    ...(await import("@/db/engine/connection")),
    transport: await import("@/transport"),
    account: userNumber,
  };
}

/**
 * One shared start: calling a function twice doesn't register a second account.
 */
const phone = startPhone();

export async function signUp(senders: Sender[]): Promise<{ account: string; udid: string }> {
  const { account, dbService, device } = await phone;
  for (const sender of senders) {
    const chatContainIDs = [account, sender.userNumber] as const;
    // The spread carries the sender's secret key into the friend's record.
    await dbService.addFriend({ ...sender, isInMyContacts: true }, true);
    await dbService.addConversation({ chatId: createChatID(...chatContainIDs), chatContainIDs });
  }
  // The account and the device together tell the caller which inbox to fill.
  return { account, udid: device.info.uniqueId };
}

async function countMessages(): Promise<number> {
  const connection = await (await phone).getDB();
  const { rows } = await connection.execute({ sql: "SELECT count(*) AS count FROM messages" });
  // Without a row this gives NaN, which matches no expected number, so that catchUp throws.
  return Number(rows[0]?.count);
}

/** From the wish to connect until "decrypting" ends. */
export async function catchUp(expected: number): Promise<number> {
  const { appStore, transport, updateSocketProcessedState } = await phone;
  const before = await countMessages();
  // An earlier run may have left this true, and the wait below would then end at the first
  // unrelated change of the store.
  appStore.dispatch(updateSocketProcessedState(false));
  const processed = new Promise<void>((resolve) => {
    // Subscribed before connecting, so that a quick end isn't missed.
    const stop = appStore.subscribe(() => {
      if (!appStore.getState().isSocketProcessed.isProcessed) return;
      stop();
      resolve();
    });
  });

  const started = performance.now();
  await Promise.all([transport.InitSocket(), processed]);
  // Taken before the messages are counted, so the check costs the result nothing.
  const ms = performance.now() - started;
  const stored = (await countMessages()) - before;
  if (stored !== expected) throw new Error(`${stored} of ${expected} messages were stored`);
  return ms;
}

export async function disconnect(): Promise<void> {
  (await phone).transport.disconnectSocket();
}

export async function decryptAndStore(messages: Sealed[]): Promise<number> {
  const { account, device, getDB } = await phone;
  const connection = await getDB();
  const sql = `INSERT INTO messages (isMessageFor, conversationId, user, content, created, time, type,
    messageType, isMine, renderTime) VALUES (?, ?, ?, ?, ?, ?, 'text', 'normal', 0, 0)`;
  const insertion = async ({ userNumber, secretKey, content, created }: Sealed) => {
    const { data: text } = await device.ciphers.decryptText(secretKey, content);
    const chatId = createChatID(account, userNumber);
    // Six values for the six placeholders. The moment of creation fills both created and time.
    return { sql, params: [account, chatId, userNumber, text, created, created] };
  };

  return withoutChangeLog(connection, async () => {
    // The clock starts inside, so what withoutChangeLog does before it calls this isn't timed.
    const started = performance.now();
    for (let first = 0; first < messages.length; first += LOT) {
      const lot = messages.slice(first, first + LOT);
      // A lot is decrypted in full before its transaction is asked for, and lots follow each
      // other: 600 messages make transactions of 250, 250 and 100.
      await connection.transaction(await Promise.all(lot.map(insertion)));
    }
    return performance.now() - started;
  });
}
