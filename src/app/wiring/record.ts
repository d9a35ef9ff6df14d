import { provideRecordPorts } from "@/core/corePorts";
import { addUser, getUserByYarvoNumber, noteNewerPin } from "@/db/accounts/users";
import { clearVariables } from "@/db/engine/account";
import { deleteDatabase } from "@/db/engine/lifecycle";

/** Before anything reads the signed-in account's record. `wireDatabase` puts all of the database in its place. */
export function wireRecord(): void {
  const records = { getUserByYarvoNumber, addUser, noteNewerPin, clearVariables, deleteDatabase };
  provideRecordPorts({ records });
}
