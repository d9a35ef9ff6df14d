import { logFailure } from "@/core/debugLog";
import type { DatabaseConnection, SqlStatement } from "@/device";

export interface Migrations {
  version: number;
  /**
   * Each step finds the catalogue's tables and columns in place, and commits whole or not at all. It also runs over an
   * older backup that is restored. There many tables are empty, and some rows are already as the step leaves them: what
   * was changed after the backup may be from a later release. Those have to stay so.
   */
  upgrades: Record<`to_v${number}`, readonly SqlStatement[]>;
}

export const migrations: Migrations = {
  version: 5,
  upgrades: {
    to_v1: [],
    to_v2: [
      {
        sql: `INSERT INTO sentStickers (sentBy, sentCode, timesSent, lastSentAt)
          SELECT userNumber, stickerCode, sentCount, lastSent FROM user, stickers
          WHERE sentCount > 0`,
      },
      { sql: "UPDATE stickers SET sentCount = 0, lastSent = NULL WHERE sentCount > 0" },
    ],
    // Each of these messages held the key of its whole chat, also in the backup. A file's own key stays.
    to_v3: [
      {
        sql: `UPDATE messages SET mediaHash = NULL
          WHERE isMediaDownloaded = 1 AND mediaHash <> '' AND mediaHash NOT GLOB 'file:*'`,
      },
    ],
    // What erased group messages had left behind: to whom they went, and when each had them.
    to_v4: [
      {
        // Two columns with NOT IN would be compared row by row.
        sql: `DELETE FROM messageDeliveryReports WHERE id NOT IN
          (SELECT r.id FROM messages m CROSS JOIN messageDeliveryReports r
             ON r.chatId = m.conversationId AND r.messageId = m.created
           WHERE m.conversationId NOT GLOB 'chat_room*')`,
      },
    ],
    // What erased messages had left behind: who had reacted to them with what, and a dot on their chats.
    to_v5: [
      {
        sql: `UPDATE messages SET reactions = ''
          WHERE isDeleted = 1 AND isMsgDeleted = 1 AND reactions <> ''`,
      },
      {
        sql: `DELETE FROM reactions WHERE reactionId NOT IN
          (SELECT r.reactionId FROM reactions r CROSS JOIN messages m
             ON m.isMessageFor = r.reactionFor AND m.conversationId = r.conversationId
               AND m.created = r.messageId
           WHERE m.isMsgDeleted IS NOT 1)`,
      },
      {
        // "Not text" lets the engine use an index, where it would read all messages twice.
        sql: `DELETE FROM messages WHERE type = 'reaction' AND type <> 'text' AND id NOT IN
          (SELECT r.id FROM messages r CROSS JOIN messages m
             ON m.isMessageFor = r.isMessageFor AND m.conversationId = r.conversationId
               AND m.created = iif(json_valid(r.metaData), r.metaData ->> 'reactedMessageId', '')
           WHERE r.type = 'reaction' AND r.type <> 'text' AND m.isMsgDeleted IS NOT 1)`,
      },
    ],
  },
};

/** False when a step failed; the next start takes up that step again. */
export async function upgradeFrom(
  connection: DatabaseConnection,
  stored: number,
  { version, upgrades }: Migrations = migrations,
): Promise<boolean> {
  for (let next = stored + 1; next <= version; next++) {
    try {
      await connection.transaction([
        ...(upgrades[`to_v${next}`] ?? []),
        { sql: "REPLACE INTO version (version) VALUES (?)", params: [next] },
      ]);
    } catch (error) {
      logFailure(`DB upgrade to version ${next}`, error);
      return false;
    }
  }
  return true;
}

/** Has the next start take up again what follows `version`, for rows that have come without it. */
export const upgradingAgainFrom = (version: number): SqlStatement[] => [
  { sql: "DELETE FROM main.version WHERE version > ?", params: [version] },
  { sql: "PRAGMA main.user_version = 0" },
];

/** False as `upgradeFrom`. */
export async function checkUpgradedVersion(
  connection: DatabaseConnection,
  steps: Migrations = migrations,
): Promise<boolean> {
  const { rows } = await connection.execute<{ version: number | null }>({
    sql: "SELECT max(version) AS version FROM version",
  });
  return upgradeFrom(connection, rows[0]?.version ?? 0, steps);
}
