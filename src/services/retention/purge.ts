import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { tolerate } from "../session/tolerate";
import { forgetMessages } from "./erase";

/** Deletes the account's messages older than `age` seconds, notes to self excepted. Never rejects. */
export function applyPurge(account: string, age: number | string): Promise<void> {
  const purged = dbService.purgeMessages(account, age);
  return tolerate("Purging old messages", purged.then(forgetMessages));
}

/** With the age that the account has chosen, if it has. */
export function purgeMessage(account: string): Promise<void> {
  return applyPurge(account, prefs.PURGE_MESSAGE_ID.of(account).get());
}
