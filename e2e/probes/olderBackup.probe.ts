/*
 * Builds the stored form of an older backup for the current account, opens the page that takes it,
 * and reports what the app then holds. `makeBackup` derives one key from the password, encrypts a
 * drawn picture with it and has `database` fill a database under the same key. `openPage` needs
 * the address at which that content is stored, and `holdings` reads the local database and files
 * afterwards. `FRIEND` and `PICTURES` are used for both the making and the reading.
 */
import type { SqlRow } from "@/device";
import { toBase64 } from "@/wire/bytes";

/** The app's modules read the device as they load, so not before the app has started. */
async function app() {
  const { device } = await import("@/device");
  return {
    device,
    me: (await import("@/core/account")).currentUserNumber(),
    ...(await import("@/backup/olderBackup/reader")),
    ...(await import("@/core/media/mediaPaths")),
    ...(await import("@/core/navigation")),
    ...(await import("@/db")),
    ...(await import("@/services/links/addresses")),
    ...(await import("@/wire/chatId")),
    ...(await import("@/wire/digest")),
  };
}

const FRIEND = "234567890";
/**
 * `makeBackup` writes its media keys out by hand as these paths without `.jpg`, so both must
 * change together.
 */
const PICTURES = ["Yarvo/whole.jpg", "Yarvo/damaged.jpg"];

async function picture(): Promise<Blob> {
  const canvas = new OffscreenCanvas(320, 240);
  const context = canvas.getContext("2d");
  if (context) context.fillStyle = "teal";
  context?.fillRect(0, 0, 320, 240);
  return canvas.convertToBlob({ type: "image/jpeg" });
}

async function rows() {
  const { me, createChatID } = await app();
  const conversationId = createChatID(me, FRIEND);
  const message = (id: number, fields: SqlRow): SqlRow => {
    const created = String(1_700_000_000_000 + id);
    const usual = { conversationId, created, time: created, user: FRIEND, isMine: 0 };
    // `fields` is spread last, so a picture's `type` replaces the usual "text". The ids 1 to 4
    // give rising times, and the last, 1700000000004, is also the chat's `updated`.
    return { isMessageFor: me, type: "text", messageType: "normal", ...usual, ...fields };
  };
  const [whole, damaged] = PICTURES.map((path) => JSON.stringify({ path, text: "" }));
  const here = { type: "image", isMediaDownloaded: 1, isMediaDecrypted: 1 };
  return {
    friend: {
      friendOf: me,
      userNumber: FRIEND,
      userName: "Ben",
      secretKey: "ab".repeat(32),
      isInMyContacts: 1,
      imHisFriend: 1,
    },
    chat: {
      isChatFor: me,
      chatId: conversationId,
      chatContainIDs: JSON.stringify([me, FRIEND]),
      creator: me,
      isSpam: 0,
      isFriends: 1,
      updated: "1700000000004",
    },
    messages: [
      message(1, { content: "Hello from before" }),
      message(2, { content: whole ?? "", ...here }),
      message(3, { content: damaged ?? "", ...here }),
      message(4, { content: "Seen once", isViewOnce: 1 }),
    ],
  };
}

async function base64(blob: Blob): Promise<string> {
  return toBase64(new Uint8Array(await blob.arrayBuffer()));
}

async function database(key: string): Promise<string> {
  const { device, databasePath, BackupDatabaseReader, discardDatabase } = await app();
  await device.files.write(databasePath("made.sqlite"), "");
  await BackupDatabaseReader.initDb(key, "made.sqlite");
  const { friend, chat, messages } = await rows();
  await BackupDatabaseReader.addFriend(friend);
  await BackupDatabaseReader.addConversation(chat);
  // One at a time, so that the rows are added in the order of their ids.
  for (const message of messages) await BackupDatabaseReader.addMessage(message);
  await BackupDatabaseReader.closeDatabase();
  const path = databasePath("out.sqlite");
  await device.database.exportTo("older.sqlite", path);
  const bytes = await base64(await device.files.read(path));
  await discardDatabase("made.sqlite");
  return bytes;
}

/** The content of the account's storage, by path and in base64. */
export async function makeBackup(password: string): Promise<Record<string, string>> {
  const { device, me, passwordDigest, databasePath } = await app();
  // One key serves the picture and the database, so both depend on the same account and password.
  const key = await passwordDigest(me, password);
  const [from, to] = [databasePath("plain"), databasePath("sealed")];
  await device.files.write(from, await picture());
  const { signal } = new AbortController();
  await device.backupFiles.encryptBackupMediaFile({ key, from, to }, signal);
  const container = await base64(await device.files.read(to));
  // The damaged picture is the sealed one with its last 40 base64 characters turned into `A`.
  // Forty is a multiple of four, so the text keeps its length and still decodes, but its last
  // bytes become zeros.
  return {
    [`${me}_Yarvo.txt`]: btoa(JSON.stringify(`${me}/${me}_backup`)),
    [`${me}_backup`]: await database(key),
    "Yarvo/yarvo_uploaded_files.json": btoa("[]"),
    "Yarvo/whole": container,
    "Yarvo/damaged": `${container.slice(0, -40)}${"A".repeat(40)}`,
  };
}

export async function openPage(storage: string): Promise<void> {
  const { addresses, me, navigationEmit } = await app();
  // Set before navigating, so that the page finds the address from the start.
  addresses.olderBackups = storage;
  navigationEmit({ type: "navigate", routeName: "BackupDB", params: { backUpQuon: me } });
}

export async function holdings() {
  const { dbService, device, me, createChatID, resolveMediaPath } = await app();
  const messages = await dbService.getMessagebyChatId(createChatID(me, FRIEND));
  // The answers keep the order of `PICTURES`: the whole file first, then the damaged one.
  const files = PICTURES.map((path) => device.files.exists(resolveMediaPath(path) ?? ""));
  return {
    friends: await dbService.getFriendsCount(me),
    chats: await dbService.getTotalConversations(me),
    texts: messages.filter(({ type }) => type === "text").map(({ content }) => content),
    pictures: messages.filter(({ type }) => type === "image").length,
    files: await Promise.all(files),
  };
}
