/** The files of removed messages. The commit that takes the rows notes them, so no kill leaves one behind. */
import { createKeyedQueue } from "@/core/async/serial";
import { tolerate } from "@/core/debugLog";
import { deleteMessageFilesWithoutAddingGarbage, type MediaOwner } from "@/core/media/mediaFiles";
import type { SqlStatement } from "@/device";
import { EMsgTypes } from "@/wire/enums";
import { readRows, write } from "../../engine/execute";
import { insertSelecting } from "../../engine/statements";
import { and, type Filter, oneOf, typeHas } from "../filter";
import { REMOVED } from "../media/wipes";
import { removal } from "../rows";

const DELETED_AT_ONCE = 100;

export const WITH_FILES = typeHas("ownsFiles");

/** Of a picture's content no more than its path: the caption is to go at once. */
const PATHS = `CASE json_valid(content) WHEN 1 THEN
  CASE json_type(content) WHEN 'object' THEN json_object('path', content ->> 'path') ELSE content END
  ELSE content END`;

const NEW_NOTE = `'${REMOVED}' || hex(randomblob(16))`;
const PICTURE = `'${EMsgTypes.image}'`;

/** The beginning of a statement that notes files. */
const note = (type: string, content: string) =>
  insertSelecting("mediaUpdates", { created: NEW_NOTE, type, content });

/** To be made before the rows go, in the same commit. */
export function noteFiles(rows: Filter): SqlStatement {
  const { sql, params } = and(rows, WITH_FILES);
  return {
    sql: `${note("type", PATHS)} FROM messages WHERE ${sql}`,
    params,
  };
}

/** The photos that an account has made wallpapers of, before their rows go. */
export function noteWallpapers({ sql, params }: Filter): SqlStatement {
  return {
    sql: `${note(PICTURE, "'wallpapers/' || fileName")} FROM wallpapers
      WHERE ${sql} AND fileName <> ''`,
    params,
  };
}

/** Takes chats off the list, and notes the pictures of the groups among them. */
export function chatRemoval(chats: Filter): SqlStatement[] {
  const { sql, params } = chats;
  return [
    {
      sql: `${note(PICTURE, "thumbLocalUrl")} FROM conversations
        WHERE ${sql} AND thumbLocalUrl <> ''`,
      params,
    },
    removal(chats, "conversations"),
  ];
}

async function deleteNoted(): Promise<void> {
  let last = 0;
  while (true) {
    // The plus keeps the engine off the names' index, by which each lot would sort all that is left.
    const notes = await readRows<MediaOwner & { id: number }>(
      `SELECT id, created, type, content FROM mediaUpdates
       WHERE id > ? AND +created GLOB '${REMOVED}*' ORDER BY id LIMIT ?`,
      [last, DELETED_AT_ONCE],
    );
    last = notes.at(-1)?.id ?? 0;
    if (last === 0) return;
    // Files that can't be deleted are tried again at the next start.
    if (!(await deleteMessageFilesWithoutAddingGarbage(notes))) continue;
    const { sql, params } = oneOf(
      "id",
      notes.map(({ id }) => id),
    );
    await write(`DELETE FROM mediaUpdates WHERE ${sql}`, params);
  }
}

const inTurn = createKeyedQueue();

/** Also those that an earlier run of the app has left. Never rejects. */
export function deleteNotedFiles(): Promise<void> {
  return inTurn("files", () => tolerate("Deleting files", deleteNoted()));
}
