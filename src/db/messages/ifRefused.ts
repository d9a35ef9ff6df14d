/**
 * What this phone shows ahead of the server's answer. The event that tells of the change keeps how it is undone, until
 * the server has agreed.
 */
import * as z from "zod/mini";
import type { SqlStatement } from "@/device";
import { parseJson } from "@/wire/json";
import { checked } from "@/wire/socket/shapes";
import { readRows, write } from "../engine/execute";
import { and, type Filter, where } from "./filter";

const versionShape = z.object({
  /** When it was chosen; 0 for what the message had from the start. */
  at: z.number(),
  // Of the words.
  text: z.optional(z.string()),
  edited: z.optional(z.boolean()),
  isMentioned: z.optional(z.unknown()),
  mentionedUsers: z.optional(z.unknown()),
  // Of the own reaction, unless there was none.
  emoji: z.optional(z.string()),
});

const amendmentShape = z.object({
  conversationId: z.string(),
  /** The message that was changed, and its author. */
  created: z.string(),
  user: z.string(),
  /** Of the change. */
  type: z.string(),
  at: z.number(),
  before: versionShape,
});

const groupChangeShape = z.object({
  groupId: z.string(),
  /** The ids of the lines that say in the chat what was done. */
  lines: z.array(z.string()),
  /** What was erased can't be had back. */
  isErasure: z.boolean(),
});

const ifRefusedShape = z.union([amendmentShape, groupChangeShape]);

/** What a message showed before an own edit or reaction. */
export type Version = z.output<typeof versionShape>;
export type Amendment = z.output<typeof amendmentShape>;
export type GroupChange = z.output<typeof groupChangeShape>;
export type IfRefused = z.output<typeof ifRefusedShape>;
type Amended = Omit<Amendment, "at" | "before">;

export async function getIfRefused(eventId: number, account: string): Promise<IfRefused | null> {
  const [event] = await readRows<{ ifRefused: string | null }>(
    "SELECT ifRefused FROM pendingSocketEvents WHERE id = ? AND eventFor = ?",
    [eventId, account],
  );
  return checked(ifRefusedShape, parseJson(event?.ifRefused ?? ""));
}

const changesOf = ({ conversationId, created, user, type }: Amended, account: string) =>
  where(
    `eventFor = ? AND ${field("conversationId")} = ? AND ${field("created")} = ?
       AND ${field("user")} = ? AND ${field("type")} = ?`,
    ...[account, conversationId, created, user, type],
  );

async function setBefore(version: Version, changes: Filter): Promise<void> {
  await write(
    `UPDATE pendingSocketEvents SET ifRefused = json_set(ifRefused, '$.before', json(?))
     WHERE ${changes.sql}`,
    [JSON.stringify(version), ...changes.params],
  );
}

const field = (path: string) => `iif(json_valid(ifRefused), ifRefused ->> '$.${path}', NULL)`;

/** To be made before the messages go, in the same commit: what an edit has replaced goes with them. */
export function forgetVersions({ sql, params }: Filter): SqlStatement {
  return {
    sql: `UPDATE pendingSocketEvents SET ifRefused = NULL WHERE ifRefused IS NOT NULL
      AND (eventFor, ${field("conversationId")}, ${field("created")}) IN
        (SELECT isMessageFor, conversationId, created FROM messages WHERE ${sql})`,
    params,
  };
}

/** The message has been changed again here. Should that be refused too, it mustn't bring back what was refused. */
export function skipRefused(refused: Amendment, account: string): Promise<void> {
  const next = where(`${field("before.at")} = ?`, refused.at);
  return setBefore(refused.before, and(changesOf(refused, account), next));
}

/** Another device's change has come after a later one was made here, which the server may yet refuse. */
export function noteOvertaken(amended: Amended, version: Version, account: string): Promise<void> {
  const { at } = version;
  const later = where(`${field("before.at")} < ? AND ${field("at")} > ?`, at, at);
  return setBefore(version, and(changesOf(amended, account), later));
}
