import { z } from "zod";
import type { Database } from "./database";

const roundRow = z.object({ at: z.number(), grace: z.number() });
type Round = z.infer<typeof roundRow>;

/** The sweeper's last one: when it was by this machine's clock, and how many are still to take nothing away. */
export const roundStore = (db: Database) => ({
  last: (): Round => db.get(roundRow, "SELECT * FROM rounds") ?? { at: Date.now(), grace: 0 },
  note: ({ at, grace }: Round) => db.run("UPDATE rounds SET at = ?, grace = ?", at, grace),
});
