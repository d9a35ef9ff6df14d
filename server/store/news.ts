import { z } from "zod";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { Database } from "./database";
import type { DeviceRef } from "./devices";
import { MESSAGE_KIND } from "./inbox";

/** Hundreds of thousands may wait, and the newest tell whether there is something new. */
const MOST_READ = 5000;

/** What the account's devices tell each other once a chat has been read. Only the latest waits. */
const READ_MARK = EMsgTypes.messageSeen;
const MARK_KIND = `${EScoketEvents.chatConfig} ${READ_MARK}`;

/** `sender` and `created` are those of the newest. */
const newsRow = z.object({
  chatId: z.string(),
  newest: z.number(),
  sender: z.string(),
  created: z.string(),
  amount: z.number(),
});

const WAITING = `
  SELECT * FROM (
    SELECT position, conversationId AS chatId, sender, created, kind,
      CASE kind WHEN '${MARK_KIND}'
        THEN body -> 'payload' ->> 'lastCreated' END AS readUpTo
    FROM inbox WHERE inboxId = (SELECT inboxId FROM devices WHERE account = ?1 AND udid = ?2)
    ORDER BY position DESC LIMIT ${MOST_READ})
  UNION ALL
  SELECT id, groupId, sender, created, '${MESSAGE_KIND}' || type,
    CASE type WHEN '${READ_MARK}' THEN body ->> 'content' END
  FROM (SELECT post FROM groupCopies
    WHERE inboxId = (SELECT inboxId FROM devices WHERE account = ?1 AND udid = ?2)
    ORDER BY post DESC LIMIT ${MOST_READ}) JOIN groupPosts ON id = post`;

export function newsStore(db: Database) {
  return {
    /**
     * The chats in which others have lately written something of these types that the device hasn't got,
     * and that nobody has taken back or read on another device. Whom the account has blocked doesn't count.
     */
    waitingFor: ({ account, udid }: DeviceRef, types: readonly string[]) =>
      db.all(
        newsRow,
        `WITH waiting AS MATERIALIZED (${WAITING})
         SELECT news.chatId, max(news.position) AS newest, news.sender, news.created, count(*) AS amount
         FROM waiting AS news
         LEFT JOIN waiting AS mark ON mark.chatId = news.chatId AND mark.readUpTo IS NOT NULL
         WHERE news.kind IN (SELECT value FROM json_each(?3)) AND news.sender <> ?1
         AND (mark.position IS NULL OR mark.position < news.position
           OR CAST(mark.readUpTo AS INTEGER) < CAST(news.created AS INTEGER))
         AND NOT EXISTS (SELECT 1 FROM takenBack
           WHERE account = ?1 AND chatId = news.chatId AND created = news.created
           AND takenBackBy = news.sender)
         AND NOT EXISTS (SELECT 1 FROM contacts
           WHERE owner = ?1 AND other = news.sender AND isBlocked)
         GROUP BY 1`,
        ...[account, udid, JSON.stringify(types.map((type) => MESSAGE_KIND + type))],
      ),

    /** Whether a message that waits for the device was read on another since. Only what came behind it is looked through. */
    isRead: ({ account, udid }: DeviceRef, chatId: string, sender: string, created: string) =>
      db.has(
        `SELECT 1 FROM devices JOIN inbox AS news USING (inboxId)
         CROSS JOIN inbox AS mark INDEXED BY inboxInOrder
           ON mark.inboxId = news.inboxId AND mark.position > news.position
         WHERE devices.account = ?1 AND udid = ?2
         AND news.conversationId = ?3 AND news.sender = ?4 AND news.created = ?5
         AND mark.conversationId = ?3 AND mark.kind = '${MARK_KIND}'
         AND CAST(mark.body -> 'payload' ->> 'lastCreated' AS INTEGER) >= CAST(?5 AS INTEGER)
         UNION ALL
         SELECT 1 FROM devices CROSS JOIN groupPosts AS news
         CROSS JOIN groupCopies ON groupCopies.inboxId = devices.inboxId AND post > news.id
         CROSS JOIN groupPosts AS mark ON mark.id = post
         WHERE devices.account = ?1 AND udid = ?2
         AND news.groupId = ?3 AND news.sender = ?4 AND news.created = ?5
         AND mark.groupId = ?3 AND mark.type = '${READ_MARK}'
         AND CAST(mark.body ->> 'content' AS INTEGER) >= CAST(?5 AS INTEGER)`,
        ...[account, udid, chatId, sender, created],
      ),
  };
}
