/** The phone's half of a link: all that the account has here leaves over the channel. */
import { currentUserNumber } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { EListners } from "@/core/channels";
import type { Corvel } from "@/core/corvel";
import { emitLocalEvent } from "@/core/events";
import { dbService } from "@/db";
import type { DeviceLink } from "@/device";
import { deviceHandle } from "@/wire/digest";
import { ExpectedError } from "@/wire/expected";
import { getChatsSendingSize, type LinkTable, seperateDataChunks, tableText } from "./slices";

/** As much may wait on the channel before the next text has to. */
const MOST_WAITING = 1024 * 1024;

export const SEND_MORE = "sendMore";

/** A channel on which the other side says when it can take more. */
export interface Outlet {
  link: DeviceLink;
  /** Hears each "sendMore", until what it returns is called. */
  onSendMore(listener: () => void): () => void;
  /** Rejects when the channel ends. */
  ended: Promise<never>;
  /** A text has left, so the line lives. */
  onSent?(): void;
}

const lanes = new WeakMap<DeviceLink, ReturnType<typeof createKeyedQueue>>();

/** In order, and no faster than the channel takes it. False when it takes nothing any more. */
export function rawSend(link: DeviceLink, text: string): Promise<boolean> {
  const inTurn = lanes.get(link) ?? createKeyedQueue();
  lanes.set(link, inTurn);
  return inTurn("channel", async () => {
    while (link.isOpen() && link.bytesWaiting() > MOST_WAITING) await link.drained();
    return link.send(text);
  });
}

/** Rejects when the channel takes nothing any more. */
async function safeSend({ link, onSent }: Outlet, text: string): Promise<void> {
  if (!(await rawSend(link, text))) throw new ExpectedError("The other device is gone");
  onSent?.();
}

/** The first message goes at once, and each further one at a "sendMore". */
function sendPaced(outlet: Outlet, messages: readonly string[]): Promise<void> {
  const left = [...messages];
  const sent = new Promise<void>((resolve, reject) => {
    function sendNextChunk(): void {
      const next = left.shift();
      if (next === undefined) return;
      const leaving = safeSend(outlet, next);
      leaving.catch(reject);
      if (left.length > 0) return;
      stopListening();
      leaving.then(resolve, reject);
    }
    const stopListening = outlet.onSendMore(sendNextChunk);
    sendNextChunk();
  });
  return Promise.race([sent, outlet.ended]);
}

/** This phone's own tokens, addresses and files mean nothing on another device. */
function withoutDevice(user: object): Corvel {
  return {
    ...user,
    udid: null,
    deviceToken: null,
    authToken: null,
    x_access_token: null,
    unAuthToken: null,
    thumbLocalUrl: null,
    reverseTypedAt: null,
    newerPin: null,
    isBiometricEnabled: 0,
    isFaceIDEnabled: 0,
  };
}

/** Few at once, since each friend comes with a picture. */
const FRIENDS_AT_ONCE = 200;

async function* friendsInLots(): AsyncGenerator<object[]> {
  const all = await dbService.getAllFriendsNumbers();
  for (let first = 0; first < all.length; first += FRIENDS_AT_ONCE) {
    const some = all.slice(first, first + FRIENDS_AT_ONCE).map(({ userNumber }) => userNumber);
    yield (await dbService.getFriendsByNumbers(some)) ?? [];
  }
}

/** Chats travel one by one, with their messages, keys and the times of their latest changes. */
const READERS = {
  async *user() {
    yield (await dbService.getUserData("user")).map(withoutDevice);
  },
  friends: friendsInLots,
  async *settings() {
    yield await dbService.getUserSettings();
  },
  async *userDevices() {
    const devices = await dbService.getUserDeviceInfo();
    yield await Promise.all(
      devices.map(async ({ deviceUdid, ...rest }) => ({
        ...rest,
        deviceUdid: await deviceHandle(deviceUdid ?? ""),
      })),
    );
  },
} satisfies Partial<Record<LinkTable, () => AsyncIterable<object[]>>>;

const SENT_TABLES = ["user", "friends", "settings"] as const satisfies LinkTable[];

const chunksOf = (tableName: keyof typeof READERS) =>
  seperateDataChunks(tableText(tableName, READERS[tableName]()), tableName);

const say = (outlet: Outlet, message: object) => safeSend(outlet, JSON.stringify(message));

/** The tables that were cut beforehand, one after the other. */
export async function sendFilesV2(
  outlet: Outlet,
  lists: Readonly<Record<(typeof SENT_TABLES)[number], readonly string[]>>,
  onTable: (tableName: LinkTable) => void = () => {},
): Promise<void> {
  await say(outlet, { type: "table_count", data: SENT_TABLES.length });
  for (const tableName of SENT_TABLES) {
    await sendPaced(outlet, lists[tableName]);
    onTable(tableName);
  }
}

/**
 * A stored message takes more than a kilobyte, so what is sent of a chat never holds more than
 * these.
 */
const MOST_MESSAGES = 224;

async function readChats(account: string): ReturnType<typeof getChatsSendingSize> {
  const [chats, groupKeys, changes] = await Promise.all([
    dbService.getConversationsAndMessagesCount(),
    dbService.getLast20KeysPerConversation(),
    dbService.getChangeNotes(account, { newest: MOST_MESSAGES }),
  ]);
  const messagesOf = (chatId: string, space: number) =>
    dbService.getNewestMessagesAsJson(chatId, { most: MOST_MESSAGES, space }, account);
  return getChatsSendingSize(chats, messagesOf, { groupKeys, changes });
}

/** Cuts all that the account has here into messages. */
export async function readAccount(account: string) {
  const [friendsCount, conversationsCount, { size, conversationsData }, waiting] =
    await Promise.all([
      dbService.getFriendsCount(account),
      dbService.getTotalConversationsCountForSync(),
      readChats(account),
      dbService.getWaitingNotes(account),
    ]);
  const user = await chunksOf("user");
  const friends = await chunksOf("friends");
  const settings = await chunksOf("settings");
  const devices = await chunksOf("userDevices");
  if (currentUserNumber() !== account) throw new ExpectedError("The account has changed");
  const approxSize = user.size + friends.size + settings.size + size;
  return {
    metadata: { friendsCount, conversationsCount, approxSize, waiting },
    conversationsData,
    lists: { user: user.array, friends: friends.array, settings: settings.array },
    devices: devices.array,
  };
}

/**
 * Sends the account, and resolves once the last word has left. Only the other device can say
 * whether it has stored the account.
 */
export async function sendAccount(
  outlet: Outlet,
  account: string,
  reading: ReturnType<typeof readAccount>,
): Promise<void> {
  const report = (completed: number, total: number, tableName: string | null = null) =>
    emitLocalEvent(EListners.syncProgress, { tableName, completed, total });
  report(0, SENT_TABLES.length);
  await say(outlet, { userNumber: account });
  const { metadata, conversationsData, lists, devices } = await reading;
  await say(outlet, { type: "metadata", data: metadata });
  const total = conversationsData.length + SENT_TABLES.length;
  let completed = 0;
  for (const readChat of conversationsData) {
    await safeSend(outlet, await readChat());
    report(++completed, total);
  }
  const count = (tableName: LinkTable) => report(++completed, total, tableName);
  await Promise.all([
    sendPaced(outlet, devices).then(() => count("userDevices")),
    sendFilesV2(outlet, lists, count),
  ]);
  await say(outlet, { type: "completed" });
}
