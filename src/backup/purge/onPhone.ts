import { discardVemmoCopies } from "../companion/exports";
import { forgetChangesAndMedia } from "../journal/backedUp";
import { stopBackupMediaQueue } from "../media/queue";
import { endForPurge } from "../state/untilPurged";
import { deleteLocalBackupFiles } from "./local";

/** For an account whose chats leave this phone alone. What is owed to the server stays noted. */
export async function forgetOnPhone(account: string): Promise<void> {
  endForPurge(account);
  await stopBackupMediaQueue(account);
  await forgetChangesAndMedia(account);
  await discardVemmoCopies(account);
  await deleteLocalBackupFiles(account, { deleteManifest: false });
}
