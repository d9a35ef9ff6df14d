import { openStore } from "@server/store";
import { LEAST_SIZE } from "@server/store/storageUse";

/** What the database's triggers add up, less the same added up from the rows. */
const DRIFTS = {
  inboxUse: `SELECT sender || account || isFromStranger AS name, bytes FROM inboxUse
    UNION ALL SELECT sender || account || isFromStranger, -octet_length(body) FROM inbox`,
  groupUse: `SELECT sender AS name, bytes FROM groupUse
    UNION ALL SELECT sender, -octet_length(body) FROM groupPosts
    UNION ALL SELECT sender, -50 FROM groupCopies JOIN groupPosts ON id = post`,
  storageUse: `SELECT shelf || account AS name, bytes FROM storageUse
    UNION ALL SELECT 'files' || owner, -max(coalesce(size, 0), ${LEAST_SIZE}) FROM files
    UNION ALL SELECT 'backupObjects' || account, -max(coalesce(size, 0), ${LEAST_SIZE}) FROM backupObjects`,
  shelfUse:
    "SELECT shelf AS name, bytes FROM shelfUse UNION ALL SELECT shelf, -bytes FROM storageUse",
  networkUse: `SELECT shelf || network AS name, bytes FROM networkUse
    UNION ALL SELECT shelf || network, -bytes FROM storageUse JOIN uploadNetworks USING (account)`,
};

/** The totals that no longer say what their rows do: a quota that goes by one would grow, or silence somebody. */
export function driftedTotals(dataFolder: string): string[] {
  const { db, close } = openStore(dataFolder);
  try {
    return Object.entries(DRIFTS)
      .filter(([, sql]) => db.has(`SELECT 1 FROM (${sql}) GROUP BY name HAVING sum(bytes) <> 0`))
      .map(([total]) => total);
  } finally {
    close();
  }
}
