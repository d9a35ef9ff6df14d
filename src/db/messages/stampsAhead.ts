import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { getAccurateTime } from "@/core/time/clock";
import { clockWasAheadBy } from "@/core/time/serverClock";
import type { SqlStatement } from "@/device";
import { messageFrom } from "@/wire/records/message";
import { latestPlausible } from "@/wire/time";
import { readRows, writeAll } from "../engine/execute";
import { CHOICE, DISAPPEARING, IS_WAITING } from "../schema/tables/messageIndexes";
import { TELLS_OF_REVERSE_PIN } from "../schema/tables/queuedEvents";
import { ALL_CHATS } from "./delete/erasures";
import { updateMessageTime } from "./delivery";
import { and, type Filter, MINE, ofAccount, where } from "./filter";
import { messagesBy, removal } from "./rows";

/** In their order. Each chat is asked for its end alone. */
async function ownMessagesAhead(account: string, latest: number) {
  const rows = await readRows(
    `SELECT messages.* FROM conversations CROSS JOIN ${messagesBy("byTime")}
     ON isMessageFor = isChatFor AND conversationId = chatId
     WHERE isChatFor = ? AND time > ? AND ${MINE} ORDER BY time`,
    [account, String(latest)],
  );
  return rows.map(messageFrom);
}

/** An event that waits to tell of an erasure names it by its stamp, which no other has. */
const retold = (stamp: string, date: string) => `eventData = replace(eventData, ${stamp}, ${date})`;

/** Back to when they were made. Those that still lie ahead then can't be dated, and go. */
function erasuresMended(account: string, latest: number, aheadBy: number): SqlStatement[] {
  const ahead = where("erasedFor = ? AND max(upTo, keptOutUpTo) > ?", account, latest);
  const limits = ["upTo", "keptOutUpTo", "seenUpTo"];
  return [
    {
      sql: `UPDATE pendingSocketEvents SET ${retold("upTo", "upTo - ?")} FROM erasures
            WHERE eventFor = erasedFor AND erasedFor = ? AND upTo > ? AND instr(eventData, upTo)`,
      params: [aheadBy, account, latest],
    },
    {
      sql: `UPDATE erasures SET ${limits.map((limit) => `${limit} = ${limit} - iif(${limit} > ?, ?, 0)`)}
            WHERE ${ahead.sql}`,
      params: [...limits.flatMap(() => [latest, aheadBy]), ...ahead.params],
    },
    removal(ahead, "erasures"),
  ];
}

/** By account: what `clockWasAheadBy` said when its stamps were last mended. */
const mendedBy = new Map<string, number>();

/**
 * Call it once the clock has been set, for what was stamped here while it ran ahead: an erasure would silence its
 * chat, a setting hold against later choices, a message that was opened stay for too long, and one that was written here
 * stand below its answers. All goes back by as much as the clock did, or to now if it was set otherwise in between.
 * Reactions and edits keep their stamps, by which they are known if the server refuses them or a friend can't read them.
 */
export async function mendStampsAhead(account: string): Promise<void> {
  const now = getAccurateTime();
  const latest = latestPlausible(now);
  const inAll = clockWasAheadBy();
  const aheadBy = Math.max(0, inAll - (mendedBy.get(account) ?? 0));
  const chosen = (kind: string): SqlStatement => ({
    sql: `UPDATE erasedMessages SET erasedAt = min(?, erasedAt - ?)
          WHERE erasedFor = ? AND ${kind} AND erasedAt > ?`,
    params: [now, aheadBy, account, latest],
  });
  const openedAt = "CAST(bubbleMessageAddedTime AS INTEGER)";
  const opened: Filter = and(ofAccount(account), DISAPPEARING, where(`${openedAt} > ?`, latest));
  const [clocks] = await writeAll([
    {
      sql: `UPDATE ${messagesBy("disappearing")} SET bubbleMessageAddedTime = min(?, ${openedAt} - ?)
            WHERE ${opened.sql}`,
      params: [now, aheadBy, ...opened.params],
    },
    ...erasuresMended(account, latest, aheadBy),
    chosen(CHOICE),
    chosen(IS_WAITING),
  ]);
  if (clocks?.rowsAffected) emitLocalEvent(EListners.bubbleClockStarted);
  for (const [place, message] of (await ownMessagesAhead(account, latest)).entries()) {
    const time = Math.min(now + place, Number(message.time) - aheadBy);
    await updateMessageTime(message, String(time), account);
  }
  mendedBy.set(account, inAll);
}

/** For a reverse PIN, and the word of it that is still to be sent. Of two that were typed, the later one says it all. */
export async function dateReversePin(date: number, account: string): Promise<void> {
  await writeAll([
    {
      sql: `UPDATE pendingSocketEvents SET ${retold("eventData ->> '$.message.created'", "?")}
            WHERE eventFor = ? AND ${TELLS_OF_REVERSE_PIN}`,
      params: [date, account],
    },
    {
      sql: `UPDATE erasures SET upTo = ?1, keptOutUpTo = ?1, seenUpTo = ?1
            WHERE erasedFor = ?2 AND chatId = '${ALL_CHATS}'`,
      params: [date, account],
    },
  ]);
}
