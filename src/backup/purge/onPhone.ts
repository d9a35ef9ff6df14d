import { discardVemmoCopies } from "../companion/exports";
import { stopBackupMediaQueue } from "../media/queue";
import { deleteLocalBackupFiles } from "./local";
import { forgetChangesAndMedia } from "./reset";
import { endForPurge } from "./until";

/** For an account whose chats leave this phone alone. What is owed to the server stays noted. */
export async function forgetOnPhone(account: string): Promise<void> {
  endForPurge(account);
  await stopBackupMediaQueue(account);
  await forgetChangesAndMedia(account);
  await discardVemmoCopies(account);
  await deleteLocalBackupFiles(account, { deleteManifest: false });
}
