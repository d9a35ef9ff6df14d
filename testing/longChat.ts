import type { DatabaseConnection } from "@/device";
import type { MemoryDevice } from "@/device/memory";

/** Stores 6000 messages from 2023 for an account, a chat and a sender. Every third is an unopened picture. */
export const LONG_CHAT = `
  WITH RECURSIVE counter(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM counter LIMIT 6000),
    seed AS (SELECT n % 3 = 0 AS isPicture, 1700000000000 + n AS moment FROM counter)
  INSERT INTO messages (isMessageFor, conversationId, user, created, time, type, content)
  SELECT ?, ?, ?, moment, moment, iif(isPicture, 'image', 'text'),
    iif(isPicture, json_object('path', hex(randomblob(40))), hex(randomblob(80))) FROM seed`;

/** Leaves room for some of such a chat to go, after which nothing more is written. */
export function fillUpAmidRemoval(device: MemoryDevice, connection: DatabaseConnection): void {
  device.setDatabaseSpace(300_000);
  const { transaction } = connection;
  let removals = 0;
  connection.transaction = (statements, dispensable) => {
    const isRemoval = statements.some(({ sql }) => sql.startsWith("DELETE FROM messages"));
    if (isRemoval) removals += 1;
    if (removals === 4) device.setDiskFull(true);
    return transaction(statements, dispensable);
  };
}
