import { currentUserNumber } from "@/core/account";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { tolerate } from "../session/tolerate";
import { forgetMessages } from "./erase";

/** Deletes the account's messages older than `age` seconds, notes to self excepted. Never rejects. */
export function applyPurge(account: string, age: number | string): Promise<void> {
  const purged = dbService.purgeMessages(account, age);
  return tolerate("Purging old messages", purged.then(forgetMessages));
}

/** The signed-in account, and those that this phone remembers. */
export async function accountsHere(): Promise<string[]> {
  const remembered = (await dbService.getRememberAccountNumbers(true)) ?? [];
  const accounts = new Set([
    ...remembered.map(({ userNumber }) => userNumber),
    currentUserNumber(),
  ]);
  return [...accounts].filter(Boolean);
}

/** Of every account here, with the age that it has chosen, if it has. */
export async function purgeMessages(): Promise<void> {
  for (const account of await accountsHere()) {
    await applyPurge(account, prefs.PURGE_MESSAGE_ID.of(account).get());
  }
}
