import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { accountStore } from "./accounts";
import { backupObjectStore } from "./backupObjects";
import { backupStore } from "./backups";
import { callStore } from "./calls";
import { closeAccount, eraseClosedAccounts } from "./closing";
import { contactStore } from "./contacts";
import { conversationStore } from "./conversations";
import { type Database, openDatabase } from "./database";
import { deviceStore } from "./devices";
import { fileClaimStore } from "./fileClaims";
import { fileStore } from "./files";
import { groupPostStore } from "./groupPosts";
import { groupStore } from "./groups";
import { inboxStore } from "./inbox";
import { EXPIRED_LINK_MEMORY, linkStore, VISIT_LIFE } from "./links";
import { MIGRATIONS } from "./migrations";
import { numberStore } from "./numbers";
import { pushAddressStore } from "./pushAddresses";
import { reportStore } from "./reports";
import { ATTEMPT_MEMORY, secretStore } from "./secrets";
import { tokenStore } from "./tokens";

export function openStore(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const db = openDatabase(join(folder, "yarvo.db"), MIGRATIONS);
  const groupPosts = groupPostStore(db);
  return {
    db,
    accounts: accountStore(db),
    backups: backupStore(db),
    backupObjects: backupObjectStore(db, join(folder, "backups")),
    calls: callStore(db),
    contacts: contactStore(db),
    conversations: conversationStore(db),
    devices: deviceStore(db),
    fileClaims: fileClaimStore(db),
    files: fileStore(db, join(folder, "files")),
    groupPosts,
    groups: groupStore(db),
    inbox: inboxStore(db),
    links: linkStore(db),
    numbers: numberStore(db),
    pushAddresses: pushAddressStore(db),
    reports: reportStore(db),
    secrets: secretStore(db),
    tokens: tokenStore(db),
    closeAccount: (number: string) => closeAccount(db, number),
    transaction: db.transaction,
    sweep() {
      db.transaction(() => {
        groupPosts.forgetOld();
        sweep(db);
      });
    },
    close: db.close,
  };
}

export type Store = ReturnType<typeof openStore>;

/** Removes what has run out. */
function sweep(db: Database): void {
  const now = Date.now();
  for (const table of ["tokens", "reservations", "mailedCodes"]) {
    db.run(`DELETE FROM ${table} WHERE expiresAt < ?`, now);
  }
  db.run("DELETE FROM wrongAttempts WHERE at < ?", now - ATTEMPT_MEMORY);
  db.run("DELETE FROM links WHERE expiresAt < ?", now - EXPIRED_LINK_MEMORY);
  db.run("DELETE FROM linkVisits WHERE at < ?", now - VISIT_LIFE);
  eraseClosedAccounts(db);
}
