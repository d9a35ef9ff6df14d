// Runs on the empty page, over what the app has stored.
import { prefs, secrets } from "@/core/prefs";
import { device, installDevice } from "@/device";
import { openBrowserDevice } from "@/device/browser";

/** The name is repeated here: importing it would bring in the whole start, which needs an open device. */
const DATABASE_FILE = "Yarvo.sqlite";
const CHATS = 200;
const TEXT = "Are we still on for tomorrow? I can be there a little after seven.";

async function open() {
  installDevice(await openBrowserDevice());
  const key = await device.ciphers.createHash(secrets.databasePassword.get());
  return device.database.open(DATABASE_FILE, key);
}

export async function seed(me: string, messages: number): Promise<void> {
  const connection = await open();
  const numbers = `WITH RECURSIVE counter(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM counter LIMIT ?)`;
  const friend = `(100000000 + n % ${CHATS})`;
  const chatId = `'chat_room_' || ${friend} || '_${me}'`;
  const moment = "1600000000000 + n * 60000";
  await connection.transaction([
    {
      sql: `${numbers} INSERT INTO conversations (isChatFor, chatId, chatContainIDs, updated)
        SELECT '${me}', ${chatId}, json_array('${me}', '' || ${friend}), ${moment} FROM counter`,
      params: [CHATS],
    },
    {
      sql: `${numbers} INSERT INTO messages (isMessageFor, conversationId, created, time, type,
          messageType, content, user, isMine, renderTime, isMessageDelivered)
        SELECT '${me}', ${chatId}, ${moment}, ${moment}, 'text', 'normal', ?, ${friend}, 0, 1, 1
        FROM counter`,
      params: [messages, TEXT],
    },
  ]);
  await connection.close();
}

/** Resolves with the page's age at the first row. The database's copy stays due for the app's next start. */
export async function readRow(): Promise<number> {
  const connection = await open();
  const { rows } = await connection.execute({ sql: "SELECT * FROM messages LIMIT 1" });
  const ms = performance.now();
  if (rows.length === 0) throw new Error("The database holds no message");
  await prefs.LAST_DB_BACKUP_TIME.save(1);
  return ms;
}
