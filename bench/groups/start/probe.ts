// Runs on a bare page, over what the app has stored.
import { prefs, secrets } from "@/core/prefs";
import { shelfOf } from "@/core/prefs/shelves";
import { type DatabaseConnection, device, installDevice, type SqlStatement } from "@/device";
import { openBrowserDevice } from "@/device/browser";

/** The name is repeated here: importing it would bring in the whole start, which needs an open device. */
const DATABASE_FILE = "Yarvo.sqlite";
const SCREENFUL = 30;

let connection: DatabaseConnection;

async function draw(statement: SqlStatement): Promise<number> {
  const started = performance.now();
  const { rows } = await connection.execute(statement);
  if (rows.length === 0) throw new Error(`No row came of ${statement.sql}`);
  const page = document.createElement("pre");
  page.textContent = rows.map((row) => Object.values(row).join(" ")).join("\n");
  document.body.replaceChildren(page);
  await new Promise(requestAnimationFrame);
  await scheduler.postTask(() => {}, { priority: "user-blocking" });
  return performance.now() - started;
}

/** Runs in the app, whose modules need an open device as they load. */
export async function seed(partner: string, size: { chats: number; messages: number }) {
  return (await import("../chat/probe")).seed(partner, size);
}

/** Resolves with the page's age once the engine's first row is on the screen. */
export async function showAccount(): Promise<number> {
  // It shows nothing of what grows with the friends and chats, so it doesn't wait for that.
  installDevice(await openBrowserDevice({ shelfOf }));
  const key = await device.ciphers.createHash(secrets.databasePassword.get());
  connection = await device.database.open(DATABASE_FILE, key);
  await draw({ sql: "SELECT * FROM messages LIMIT 1" });
  return performance.now();
}

export const showList = () =>
  draw({
    sql: `SELECT * FROM conversations WHERE isChatFor = ? ORDER BY updated DESC LIMIT ${SCREENFUL}`,
    params: [prefs.currentUser.get()],
  });

export const showChat = (chatId: string) =>
  draw({
    sql: `SELECT * FROM messages WHERE isMessageFor = ? AND conversationId = ?
      ORDER BY time DESC LIMIT ${SCREENFUL}`,
    params: [prefs.currentUser.get(), chatId],
  });
