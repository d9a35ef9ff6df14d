/*
 * Runs a phone of its own in the page, to send files to another phone and receive them. Loading
 * the module registers an account and opens the socket. The functions wait for that one `phone`
 * promise, so they share its device, database and account, and fail together if the start fails.
 * `send` and `receive` follow their message with `watch`, whose set fills while the transfer runs
 * and is copied once it has ended.
 */
import { loadLowerFloors, register } from "@testing/phones/registration";
import { installDevice } from "@/device";
import { openBrowserDevice } from "@/device/browser";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { type MessageKey, mediaPathsOf } from "@/wire/records/message";

/**
 * `crypto.getRandomValues` throws for more than 65,536 bytes at a time, so this can't be larger.
 */
const NOISE_BYTES = 65_536;

async function startPhone() {
  const device = await openBrowserDevice();
  // Installed before the other modules are imported, since they may read the device as they load.
  installDevice(device);
  const client = { ...(await loadLowerFloors()), device };
  (await import("@/app/wiring")).wireRooms();
  await (await import("@testing/outputs")).wireWithoutScreen();
  const { userNumber: account } = await register(client);
  await (await import("@/transport")).InitSocket();
  return {
    ...client,
    ...(await import("@/core/chats/chatChanges")),
    ...(await import("@/core/media/progress")),
    ...(await import("@/messaging/friends/lookup")),
    ...(await import("@/messaging/media")),
    ...(await import("@/messaging/files/failures")),
    ...(await import("@/messaging/media/send")),
    account,
  };
}

export const phone = startPhone();

export const signUp = async () => (await phone).account;

export async function addFriend(friendNumber: string): Promise<void> {
  const { apiService, getFriendFromServer, account } = await phone;
  await apiService.addFriend({ friendNumber, friendName: "Friend" });
  await getFriendFromServer(friendNumber, account);
}

/** Its blocks differ, so that a misplaced one shows. */
export async function makeFile(path: string, size: number): Promise<void> {
  const noise = new Blob([crypto.getRandomValues(new Uint8Array(NOISE_BYTES))]);
  // Each block is its index as text and then the same noise, so together they exceed `size` and
  // are cut: 100,000 bytes take two blocks of 65,537.
  const blocks = Array.from({ length: Math.ceil(size / NOISE_BYTES) }, (_, at) => [`${at}`, noise]);
  await (await phone).device.files.write(path, new Blob(blocks.flat()).slice(0, size));
}

export async function digestsOf(paths: string[]): Promise<string[]> {
  const { device } = await phone;
  const digestOf = async (path: string) => {
    const bytes = await (await device.files.read(path)).arrayBuffer();
    return new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)).join();
  };
  return Promise.all(paths.map(digestOf));
}

/** Encrypts one file after the other, as a backup does: they share a worker. Gives how many workers there are. */
export async function sealOften(path: string, times: number): Promise<number> {
  const { device } = await phone;
  const { signal } = new AbortController();
  for (let at = 0; at < times; at++) {
    // Each pass has its own target, so that a later file doesn't replace an earlier one.
    const job = { key: "a key", from: path, to: `/cache/sealed/${at}` };
    await device.backupFiles.encryptBackupMediaFile(job, signal);
  }
  return (await device.files.names("/cache/sealed")).length;
}

/** The stages through which the transfer went while it was between 1 and 99 per cent. */
async function watch(message: MessageKey & { user: string }): Promise<Set<string>> {
  const { onTransferChange, transferOf } = await phone;
  const stages = new Set<string>();
  onTransferChange(() => {
    const transfer = transferOf(message);
    // The remainder leaves out both ends: 37 stays 37, while 0 and 100 give 0.
    if (transfer && transfer.percent % 100 > 0) stages.add(transfer.stage);
  });
  return stages;
}

/** One file goes as a document, several as an album. */
export async function send(to: string, paths: string[]) {
  const { sendMedia, account } = await phone;
  const type = paths.length > 1 ? EMsgTypes.multiImages : EMsgTypes.file;
  const pressedAt = Date.now();
  const { message, sent } = await sendMedia({ chatId: createChatID(account, to), type, paths });
  const stages = await watch(message);
  // The order of these properties matters: `await sent` runs first, so the set is copied only
  // after the sending has ended.
  return { isSent: await sent, stages: [...stages], pressedAt };
}

/** Waits for a message whose file hasn't been fetched, and opens it. */
export async function receive(from: string) {
  const { account, dbService, onChatChange, mediaStateOf, downloadMedia, explainTransfer } =
    await phone;
  const chatId = createChatID(account, from);
  const find = async () =>
    (await dbService.getMessagebyChatId(chatId)).find((row) =>
      ["remote", "failed"].includes(mediaStateOf(row)),
    );
  const message = await new Promise<MessageKey & { user: string }>((resolve) => {
    const look = async () => {
      const found = await find();
      if (found) resolve(found);
      if (found) stop();
    };
    // Subscribing comes before the first look, so a message that arrives in between isn't missed.
    // `look` uses `stop` only after an await, by when the constant is set.
    const stop = onChatChange(chatId, look);
    void look();
  });
  const stages = await watch(message);
  try {
    const paths = mediaPathsOf(await downloadMedia(message)).map((path) => `/documents/${path}`);
    return { paths, stages: [...stages], openedAt: Date.now() };
  } catch (error) {
    // A failed download is returned, not thrown, so a caller must look at `failure` before using
    // `paths` or `openedAt`.
    return { paths: [], stages: [], openedAt: 0, failure: explainTransfer(error) };
  }
}

export async function countMediaFiles(): Promise<number> {
  const entries = await (await phone).device.files.list("/documents/Yarvo");
  return entries.filter(({ isDirectory }) => !isDirectory).length;
}
