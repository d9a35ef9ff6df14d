import { hash } from "node:crypto";
import type { Database } from "./database";

type ReportKind = "abuse" | "clientLog" | "crash" | "databaseCrash";

/** Anyone can send diagnostics, so only some are kept. Reports of abuse all stay. */
const DIAGNOSTICS_KEPT = 1000;
/** Tells a flood from a crowd, and is too short to find out an address by. */
const ORIGIN_LENGTH = 3;
/** Callers choose the names, and the app has a few dozen. */
const ACTIVITIES_KEPT = 1000;

export function reportStore(db: Database) {
  return {
    /** Once there are too many diagnostics, the oldest goes of whichever sender has most. */
    add(kind: ReportKind, account: string | null, body: object, sender = account ?? ""): void {
      const origin = hash("sha256", sender).slice(0, ORIGIN_LENGTH);
      db.transaction(() => {
        db.run(
          "INSERT INTO reports (kind, account, at, body, origin) VALUES (?, ?, ?, ?, ?)",
          ...[kind, account, Date.now(), JSON.stringify(body), origin],
        );
        if (kind === "abuse") return;
        db.run(
          `DELETE FROM reports WHERE (SELECT count(*) FROM reports WHERE kind = ?1) > ?2 AND id =
           (SELECT min(id) FROM reports WHERE kind = ?1 GROUP BY origin
            ORDER BY count(*) DESC, min(id) LIMIT 1)`,
          kind,
          DIAGNOSTICS_KEPT,
        );
      });
    },

    countActivity(name: string): void {
      db.run(
        `INSERT INTO activities SELECT ?1, 1
         WHERE ?1 IN (SELECT name FROM activities) OR (SELECT count(*) FROM activities) < ?2
         ON CONFLICT DO UPDATE SET count = count + 1`,
        name,
        ACTIVITIES_KEPT,
      );
    },
  };
}
