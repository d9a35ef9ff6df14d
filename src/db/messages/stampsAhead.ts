import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { getAccurateTime } from "@/core/time/clock";
import { latestPlausible } from "@/wire/time";
import { writeAll } from "../engine/execute";
import { DISAPPEARING } from "../schema/tables/messageIndexes";
import { and, ofAccount, where } from "./filter";
import { removal, setStatement } from "./rows";

/**
 * Call it once the clock has been set, for what was stamped here while it ran ahead: an erasure would silence its
 * chat, a setting hold against later choices, and a message that was opened stay for too long. Reactions and edits
 * keep their stamps, by which they are known if the server refuses them or a friend can't read them.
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
      sql: `UPDATE erasedMessages SET erasedAt = ?
        WHERE erasedFor = ? AND messageId LIKE 'setting %' AND erasedAt > ?`,
      params: [now, account, latest],
    },
    setStatement({ bubbleMessageAddedTime: String(now) }, opened, "disappearing"),
  ]);
  if (clocks?.rowsAffected) emitLocalEvent(EListners.bubbleClockStarted);
}
