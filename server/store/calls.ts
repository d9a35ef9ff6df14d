import { randomBytes } from "node:crypto";
import { z } from "zod";
import { ECallType } from "@/wire/enums";
import { DAY } from "../time";
import { type Database, flagColumn } from "./database";

const viewRow = z.object({
  id: z.string(),
  pushId: z.string(),
  caller: z.string(),
  receiver: z.string(),
  isAudioCall: flagColumn,
  status: z.enum(ECallType),
  createdAt: z.number(),
  /** What the viewer calls the other party. */
  otherName: z.string(),
});

export type CallView = z.infer<typeof viewRow>;

type NewCall = Pick<CallView, "pushId" | "caller" | "receiver" | "isAudioCall" | "status"> & {
  /** As the receiver is to see it. */
  callerName: string;
  /** As the caller knows it. */
  receiverName: string;
};

const MEMORY = 90 * DAY;
/** In one log. Anybody may call, so nothing else limits how long it becomes. */
const MOST_KEPT = 5000;
/** Everybody waits while this many are deleted. */
const FORGOTTEN_AT_ONCE = 1000;

/** Nobody can guess the id. It is all digits, so that an id made up for an unwanted caller looks like any other. */
export const newCallId = () => BigInt(`0x${randomBytes(16).toString("hex")}`).toString();

const VIEWS = "SELECT * FROM callViews JOIN calls ON id = callId WHERE viewer = ?";

/** Each party has a view of a call: renaming and deleting touch the own view alone. */
export function callStore(db: Database) {
  return {
    add(call: NewCall): string {
      const id = newCallId();
      const { pushId, caller, receiver, isAudioCall, status } = call;
      const createdAt = Date.now();
      function addView(viewer: string, other: string, otherName: string): void {
        db.put("callViews", { viewer, callId: id, other, otherName, at: createdAt });
        db.run(
          `DELETE FROM callViews WHERE rowid IN (
             SELECT rowid FROM callViews WHERE viewer = ? ORDER BY at DESC LIMIT -1 OFFSET ${MOST_KEPT})`,
          viewer,
        );
      }
      db.transaction(() => {
        db.put("calls", { id, pushId, caller, receiver, isAudioCall, status, createdAt });
        addView(caller, receiver, call.receiverName);
        addView(receiver, caller, call.callerName);
      });
      return id;
    },

    latest: (viewer: string, limit: number, offset: number) =>
      db.all(viewRow, `${VIEWS} ORDER BY at DESC LIMIT ? OFFSET ?`, viewer, limit, offset),

    find: (viewer: string, id: string) => db.get(viewRow, `${VIEWS} AND id = ?`, viewer, id),

    findByPushId: (viewer: string, pushId: string) =>
      db.get(viewRow, `${VIEWS} AND pushId = ?`, viewer, pushId),

    setStatus(id: string, status: ECallType): void {
      db.run("UPDATE calls SET status = ? WHERE id = ?", status, id);
    },

    rename(viewer: string, other: string, name: string): void {
      db.run(
        "UPDATE callViews SET otherName = ? WHERE viewer = ? AND other = ?",
        ...[name, viewer, other],
      );
    },

    remove(viewer: string, id: string): void {
      db.run("DELETE FROM callViews WHERE viewer = ? AND callId = ?", viewer, id);
    },

    removeMissed(viewer: string): void {
      db.run(
        `DELETE FROM callViews WHERE viewer = ?1
         AND EXISTS (SELECT 1 FROM calls WHERE id = callId AND receiver = ?1 AND status = ?2)`,
        viewer,
        ECallType.MISSED,
      );
    },

    /** Whoever signs in on a new phone finds his latest calls there; older ones are nobody's business. */
    forgetOld(): void {
      db.run(
        `DELETE FROM calls WHERE id IN
         (SELECT id FROM calls WHERE createdAt < ? ORDER BY createdAt LIMIT ${FORGOTTEN_AT_ONCE})`,
        Date.now() - MEMORY,
      );
    },

    removeAll(viewer: string, upTo = Date.now()): void {
      db.run("DELETE FROM callViews WHERE viewer = ? AND at <= ?", ...[viewer, upTo]);
    },
  };
}
