import { mkdirSync, statfsSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { absenceStore } from "./absences";
import { accountStore } from "./accounts";
import { backupObjectStore } from "./backupObjects";
import { backupStore } from "./backups";
import { callStore } from "./calls";
import { closedFile } from "./closedToOthers";
import { closeAccount, eraseClosedAccounts, farewellStore } from "./closing";
import { contactStore } from "./contacts";
import { conversationStore } from "./conversations";
import { openDatabase } from "./database";
import { deviceStore } from "./devices";
import { deviceTokenStore } from "./deviceTokens";
import { fileClaimStore } from "./fileClaims";
import { fileStore } from "./files";
import { FORGOTTEN_AT_ONCE } from "./forgetting";
import { groupPostStore } from "./groupPosts";
import { groupStore } from "./groups";
import { inboxStore } from "./inbox";
import { linkStore } from "./links";
import { MIGRATIONS } from "./migrations";
import { newsStore } from "./news";
import { numberStore } from "./numbers";
import { officialPostStore } from "./officialPosts";
import { pushAddressStore } from "./pushAddresses";
import { reportStore } from "./reports";
import { roundStore } from "./rounds";
import { secretStore } from "./secrets";
import { tokenStore } from "./tokens";

export const DATABASE_FILE = "yarvo.db";

/** In milliseconds. Every message needs to know how full the disk is. */
const DISK_ASKED_EVERY = 100;

export function openStore(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // The engine gives the files beside it the same rights.
  const db = openDatabase(closedFile(join(folder, DATABASE_FILE)), MIGRATIONS);
  const absences = absenceStore(db);
  const backupObjects = backupObjectStore(db, join(folder, "backups"));
  const calls = callStore(db);
  const conversations = conversationStore(db);
  const devices = deviceStore(db);
  const groupPosts = groupPostStore(db);
  const groups = groupStore(db);
  const links = linkStore(db);
  const numbers = numberStore(db);
  const officialPosts = officialPostStore(db);
  const secrets = secretStore(db);
  const tokens = tokenStore(db, deviceTokenStore(folder));
  let disk = statfsSync(folder);
  let diskAskedAt = performance.now();
  function askDisk() {
    if (performance.now() - diskAskedAt > DISK_ASKED_EVERY) {
      disk = statfsSync(folder);
      diskAskedAt = performance.now();
    }
    return disk;
  }
  let sweptAt = 0;
  return {
    db,
    absences,
    accounts: accountStore(db),
    backups: backupStore(db),
    backupObjects,
    calls,
    contacts: contactStore(db),
    conversations,
    devices,
    farewells: farewellStore(db),
    fileClaims: fileClaimStore(db),
    files: fileStore(db, join(folder, "files")),
    groupPosts,
    groups,
    inbox: inboxStore(db),
    links,
    news: newsStore(db),
    numbers,
    officialPosts,
    pushAddresses: pushAddressStore(db),
    reports: reportStore(db),
    rounds: roundStore(db),
    secrets,
    tokens,
    closeAccount: (number: string) =>
      db.transaction(() => {
        for (const device of devices.holding(number)) devices.emptyBox(device);
        closeAccount(db, number);
      }),
    transaction: db.transaction,
    /** Throws where phones' own writes would, as on a full disk. The version stays what it is. */
    proveWritable() {
      db.run(`PRAGMA user_version = ${MIGRATIONS.length}`);
    },
    /** On the database's disk. */
    bytesFree() {
      const { bavail, bsize } = askDisk();
      return bavail * bsize;
    },
    /** In the database itself. It keeps the space of what was deleted, for what comes next. */
    bytesReusable: () =>
      db.get(
        z.object({ bytes: z.number() }),
        "SELECT freelist_count * page_size AS bytes FROM pragma_freelist_count, pragma_page_size",
      )?.bytes ?? 0,
    /** How many files its file system still has a place for. Some have no such end, and say that they have none at all. */
    placesFree() {
      const { files, ffree } = askDisk();
      return files === 0 ? Number.POSITIVE_INFINITY : ffree;
    },
    /** Removes some of what has run out. True if that was much, and more may be left. */
    sweep(): boolean {
      const now = Date.now();
      const before = db.changes();
      db.transaction(() => {
        for (const store of [
          backupObjects,
          calls,
          conversations,
          devices,
          groupPosts,
          groups,
          links,
          numbers,
          officialPosts,
          secrets,
          tokens,
        ]) {
          store.forgetOld();
        }
        eraseClosedAccounts(db, sweptAt);
      });
      const isMuchLeft = db.changes() - before >= FORGOTTEN_AT_ONCE;
      if (!isMuchLeft) sweptAt = now;
      return isMuchLeft;
    },
    close(): void {
      try {
        absences.leave();
        devices.savePresence();
      } catch {
        // On a full disk, all that is lost is when somebody was last seen.
      }
      db.close();
    },
  };
}

export type Store = ReturnType<typeof openStore>;
