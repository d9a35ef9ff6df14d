import { afterEach, beforeEach } from "vitest";
import { openChats } from "@/core/appLock";
import { provideCorePorts, provideRecordPorts } from "@/core/corePorts";
import { closedAccounts } from "@/core/erasure";
import { globalState } from "@/core/globalState";
import { typed } from "@/core/typed";
import { dbService } from "@/db";
import { clearVariables } from "@/db/engine/account";
import { closeDB } from "@/db/engine/connection";
import { insertRow } from "@/db/engine/execute";
import { initDb } from "@/db/engine/lifecycle";
import type { Values } from "@/db/engine/statements";
import { provideDbPorts } from "@/db/ports";
import type { TableName } from "@/db/schema/catalogue";
import { installDevice } from "@/device";
import { createMemoryDevice, type MemoryDevice } from "@/device/memory";

export const ME = "111111111";
export const FRIEND = "222222222";
export const OTHER = "333333333";

/** The device of the running test, with its levers. */
export let phone: MemoryDevice;

function install(next: MemoryDevice): void {
  phone = next;
  installDevice(next);
}

/** Switches accounts as abruptly as can be: nothing is cleared and nothing is waited for. */
export function signInAs(account: string | null): void {
  globalState.currentUser = account;
  if (account) openChats(account, typed("2580"));
}

/** Stores a row of which a test needs no more than these columns. */
export function storeRow<Name extends TableName>(table: Name, values: Values<Name>) {
  return insertRow<TableName, object>(table, values);
}

/** As after a restart of the app: the same files, nothing in memory. */
export async function restartDatabase(): Promise<void> {
  await closeDB();
  clearVariables();
  await initDb();
}

/** Kills the app with its database open. The next statement starts from what had been stored. */
export async function killApp(): Promise<void> {
  install(phone.restart());
  // Only to forget the connection: the killed engine refuses even to close.
  await closeDB().catch(() => {});
  clearVariables();
}

/** Gives each test of the file a new device with an empty, real database and `ME` signed in. */
export function withFreshDatabase(): void {
  beforeEach(async () => {
    install(createMemoryDevice());
    provideRecordPorts({ records: dbService });
    provideCorePorts({ db: dbService });
    provideDbPorts({ emitSocketEvent() {}, tellRead() {} });
    closedAccounts.clear();
    signInAs(ME);
    await restartDatabase();
  });
  afterEach(closeDB);
}
