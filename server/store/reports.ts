import type { Database } from "./database";

type ReportKind = "abuse" | "clientLog" | "crash" | "databaseCrash";

/** Anyone can send diagnostics, so only the newest are kept. Reports of abuse all stay. */
const DIAGNOSTICS_KEPT = 1000;
/** Callers choose the names, and the app has a few dozen. */
const ACTIVITIES_KEPT = 1000;

export function reportStore(db: Database) {
  return {
    add(kind: ReportKind, account: string | null, body: object): void {
      db.transaction(() => {
        db.run(
          "INSERT INTO reports (kind, account, at, body) VALUES (?, ?, ?, ?)",
          ...[kind, account, Date.now(), JSON.stringify(body)],
        );
        if (kind === "abuse") return;
        db.run(
          `DELETE FROM reports WHERE id IN
           (SELECT id FROM reports WHERE kind = ? ORDER BY id DESC LIMIT -1 OFFSET ?)`,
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
