import { z } from "zod";
import { DAY, MINUTE, SECOND } from "../time";
import type { Database } from "./database";

const absenceRow = z.object({ since: z.number(), until: z.number() });

const NOTED_EVERY = 30 * SECOND;
/** What a phone dates by our clock may be wrong by this much. */
const CLOCKS_DIFFER = 10 * SECOND;
/** After a crash, the database is behind by less than that. */
const SHORTEST = MINUTE;
/** Phones remember for as long which messages were erased, of whole chats the newest, and would take others for new. */
const MEMORY = 30 * DAY;

/**
 * When nobody was served, as far as the database knows. A phone that was served all the same knows by that that we were
 * put back to an earlier copy, and what we have forgotten. The last row has no end: it begins with the present.
 */
export function absenceStore(db: Database) {
  /** Null where the database was only opened by a command, which serves nobody. */
  let notedAt: number | null = null;

  function note(now: number): void {
    db.run("UPDATE absences SET since = ? WHERE until IS NULL", now);
    // The clock was ahead.
    db.run("UPDATE absences SET until = ?1 WHERE until > ?1", now);
  }

  return {
    arrive(): void {
      const now = Date.now();
      db.transaction(() => {
        const isShort = "until IS NULL AND since > ?";
        db.run(`DELETE FROM absences WHERE ${isShort} OR until < ?`, now - SHORTEST, now - MEMORY);
        db.run("UPDATE absences SET until = ?1 WHERE until IS NULL OR until > ?1", now);
        db.run("INSERT INTO absences (since) VALUES (?)", now);
      });
      notedAt = now;
    },

    /** To be called all the time while phones are served. */
    stay(): void {
      const now = Date.now();
      if (notedAt === null || Math.abs(now - notedAt) < NOTED_EVERY) return;
      note(now - CLOCKS_DIFFER);
      notedAt = now;
    },

    leave(): void {
      if (notedAt !== null) note(Date.now());
    },

    all: () => db.all(absenceRow, "SELECT * FROM absences WHERE until IS NOT NULL"),
  };
}
