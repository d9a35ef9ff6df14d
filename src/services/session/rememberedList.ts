/*
 * Keeps the names and numbers of the accounts that signed in on this device as one list in a
 * stored secret. Additions and deletions both go through changeList, which reads the list, alters
 * it and writes it back as one step of a queue. Reading doesn't wait for that queue, so it gives
 * the list as last stored.
 */
import { createKeyedQueue } from "@/core/async/serial";
import type { Corvel } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { mayBeNamed } from "@/core/knownAccounts";
import { secrets } from "@/core/prefs";
import { dbService } from "@/db";
import { isRecord, listFrom } from "@/wire/json";

export interface RememberedName {
  userName: string;
  userNumber: string;
}

const inTurn = createKeyedQueue();

/** In the order in which the accounts first signed in on this device. */
export function getRememberedAccountList(): RememberedName[] {
  const { data } = secrets.rememberedAccounts.get();
  return listFrom(data)
    .filter(isRecord)
    .map(({ userName, userNumber }) => ({
      userName: String(userName ?? ""),
      userNumber: String(userNumber),
    }));
}

/** Those of which the person may know. */
export const getOfferedAccounts = (): RememberedName[] =>
  getRememberedAccountList().filter(mayBeNamed);

function changeList(change: (list: RememberedName[]) => RememberedName[]): Promise<void> {
  const { rememberedAccounts } = secrets;
  function save(): Promise<void> {
    // Read inside the queued step: a list read before waiting would lack what the change ahead has
    // just saved, and writing it back would undo that change.
    const data = change(getRememberedAccountList());
    return data.length > 0 ? rememberedAccounts.save({ data }) : rememberedAccounts.erase();
  }
  return tolerate("Saving the remembered accounts", inTurn("list", save));
}

/** Adds the account, or renews its name in place. Never rejects. */
export async function addUpdateAccountsInSharedPreferences({
  userName,
  userNumber,
}: Corvel): Promise<void> {
  if (!userNumber) return;
  const entry = { userName: userName ?? "", userNumber };
  await changeList((list) => {
    const index = list.findIndex((other) => other.userNumber === userNumber);
    return index < 0 ? [...list, entry] : list.with(index, entry);
  });
}

/** Never rejects. */
export async function deleteRememberedAccount(userNumber: string): Promise<void> {
  // A failure of the database is tolerated, so that the stored list is dealt with all the same.
  await tolerate("Forgetting an account", dbService.deleteRememberAccount(userNumber));
  if (!secrets.rememberedAccounts.isStored()) return;
  await changeList((list) => list.filter((entry) => entry.userNumber !== userNumber));
}
