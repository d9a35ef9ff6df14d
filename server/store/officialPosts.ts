import { z } from "zod";
import { DAY } from "../time";
import { type Database, jsonColumn } from "./database";

/** How long the command can still ask what has come of a post. */
const MEMORY = DAY;

const count = z.number().default(0);

const outcomes = z.object({
  sent: count,
  /** Receivers who have blocked the author, or want no news. */
  declined: count,
  /** Receivers who are signed in nowhere. */
  absent: count,
  /** Receivers for whom so much waits already that nothing more is kept. */
  full: count,
});

const postRow = z.object({
  id: z.number(),
  author: z.string(),
  /** Null for everybody. */
  receiver: z.string().nullable(),
  /** With the button under the text, and what it says, if there is one. */
  content: jsonColumn(
    z.object({
      text: z.string(),
      action: z.string().optional(),
      buttonText: z.string().optional(),
    }),
  ),
  /** All accounts up to this number have had their turn. */
  servedUpTo: z.string(),
  outcomes: jsonColumn(outcomes),
  endedAt: z.number().nullable(),
});

export type OfficialPost = z.infer<typeof postRow>;
export type Outcome = keyof OfficialPost["outcomes"];

/** What official accounts say: an operator's command puts it here, and the server sends it. */
export function officialPostStore(db: Database) {
  return {
    find: (id: number) => db.get(postRow, "SELECT * FROM officialPosts WHERE id = ?", id),

    /** Gives its id. */
    add({ author, receiver, content }: Pick<OfficialPost, "author" | "receiver" | "content">) {
      const [row] = db.all(
        z.object({ id: z.number() }),
        "INSERT INTO officialPosts (author, receiver, content) VALUES (?, ?, ?) RETURNING id",
        ...[author, receiver, JSON.stringify(content)],
      );
      if (!row) throw new Error("The database gave a new row no number");
      return row.id;
    },

    /** The oldest that is still to be sent, or sent on. */
    next: () =>
      db.get(postRow, "SELECT * FROM officialPosts WHERE endedAt IS NULL ORDER BY id LIMIT 1"),

    receiversAfter: (number: string, most: number) =>
      db
        .all(
          z.object({ number: z.string() }),
          `SELECT number FROM accounts WHERE number > ? AND state = 'active'
           ORDER BY number LIMIT ?`,
          ...[number, most],
        )
        .map((row) => row.number),

    note({ id, servedUpTo, outcomes, endedAt }: OfficialPost): void {
      db.run(
        "UPDATE officialPosts SET servedUpTo = ?, outcomes = ?, endedAt = ? WHERE id = ?",
        ...[servedUpTo, JSON.stringify(outcomes), endedAt, id],
      );
    },

    forgetOld(): void {
      db.run("DELETE FROM officialPosts WHERE endedAt < ?", Date.now() - MEMORY);
    },
  };
}
