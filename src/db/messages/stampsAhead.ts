import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { getAccurateTime } from "@/core/time/clock";
import { type MessageKey, messageFrom } from "@/wire/records/message";
import { latestPlausible } from "@/wire/time";
import { readRows, writeAll } from "../engine/execute";
import { CHOICE, DISAPPEARING } from "../schema/tables/messageIndexes";
import { updateMessageTime } from "./delivery";
import { and, MINE, ofAccount, where } from "./filter";
import { messagesBy, removal, setStatement } from "./rows";

/** In their order. Each chat is asked for its end alone. */
async function ownMessagesAhead(account: string, latest: number): Promise<MessageKey[]> {
  const rows = await readRows(
    `SELECT messages.* FROM conversations CROSS JOIN ${messagesBy("byTime")}
     ON isMessageFor = isChatFor AND conversationId = chatId
     WHERE isChatFor = ? AND time > ? AND ${MINE} ORDER BY time`,
    [account, String(latest)],
  );
  return rows.map(messageFrom);
}

/**
 * Call it once the clock has been set, for what was stamped here while it ran ahead: an erasure would silence its
 * chat, a setting hold against later choices, a message that was opened stay for too long, and one that was written here
 * stand below its answers. Reactions and edits keep their stamps, by which they are known if the server refuses them or
 * a friend can't read them.
 */
export async function mendStampsAhead(account: string): Promise<void> {
  const now = getAccurateTime();
  const latest = latestPlausible(now);
  const erasures = where("erasedFor = ? AND max(upTo, keptOutUpTo) > ?", account, latest);
  const opened = and(
    ofAccount(account),
    DISAPPEARING,
    where("CAST(bubbleMessageAddedTime AS INTEGER) > ?", latest),
  );
  const [, , clocks] = await writeAll([
    removal(erasures, "erasures"),
    {
      sql: `UPDATE erasedMessages SET erasedAt = ? WHERE erasedFor = ? AND ${CHOICE} AND erasedAt > ?`,
      params: [now, account, latest],
    },
    setStatement({ bubbleMessageAddedTime: String(now) }, opened, "disappearing"),
  ]);
  if (clocks?.rowsAffected) emitLocalEvent(EListners.bubbleClockStarted);
  for (const [place, message] of (await ownMessagesAhead(account, latest)).entries()) {
    await updateMessageTime(message, String(now + place), account);
  }
}
