import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { type Lag, mendLags } from "@/core/time/serverClock";
import type { SqlStatement } from "@/device";
import { writeAll } from "../engine/execute";
import { DISAPPEARING } from "../schema/tables/messageIndexes";
import { MEASURED_FROM } from "../schema/tables/queuedEvents";
import { messagesBy } from "./rows";

/** A stamp that can't have been made in that time was right, and stays. */
const isFrom = (stamp: string) => `${stamp} + ? BETWEEN ? AND ?`;

const OPENED_AT = "CAST(bubbleMessageAddedTime AS INTEGER)";
const ADDED_AT = "CAST(dateAdded AS INTEGER)";
/**
 * All stamps move by the same, or two that were made at once would change places. Only one that was held at the server's last
 * word is ahead of the clock, and moves by less. They do so by whole seconds, since no two may become one.
 */
const MOVED = `${MEASURED_FROM} + 1000 * (? / 1000 - max(0, ${MEASURED_FROM} - ${ADDED_AT}) / 1000)`;

function mended({ since, until, by }: Lag): SqlStatement[] {
  const made = [by, since, until];
  return [
    {
      sql: `UPDATE ${messagesBy("disappearing")} SET bubbleMessageAddedTime = ${OPENED_AT} + ?
            WHERE ${DISAPPEARING} AND bubbleMessageAddedTime <> '' AND ${isFrom(OPENED_AT)}`,
      params: [by, ...made],
    },
    {
      sql: `UPDATE pendingSocketEvents SET dateAdded = ${ADDED_AT} + ?,
              eventData = replace(eventData, ${MEASURED_FROM}, ${MOVED})
            WHERE ${isFrom(ADDED_AT)}`,
      params: [by, by, ...made],
    },
  ];
}

/**
 * Call it once the clock has been set, before anything goes for its age: what was stamped while it ran behind would seem
 * to be older than it is. A message that was opened then would be gone at once, for its author too, and a mute be over. All
 * accounts on this device share its clock. A message that was opened before may stay for longer, by as much as the clock was wrong.
 */
export function mendStampsBehind(): Promise<void> {
  return mendLags(async (lags) => {
    const results = await writeAll(lags.flatMap(mended));
    if (results.some(({ rowsAffected }) => rowsAffected > 0)) {
      emitLocalEvent(EListners.bubbleClockStarted);
    }
  });
}
