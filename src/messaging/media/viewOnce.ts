import { deleteLocalFiles } from "@/core/media/mediaFiles";
import { pathFinder } from "@/core/media/mediaPaths";
import { dbService } from "@/db";
import { commitAndTell } from "@/transport";
import { type MessageKey, type MessageRecord, visualContentOf } from "@/wire/records/message";
import { forgoFile } from "./release";

/** `message` is the record from before it was emptied. */
export function destroyViewOnce(message: MessageRecord): Promise<void> {
  return deleteLocalFiles(visualContentOf(message.content).path, message);
}

/**
 * Marks a received view-once message as opened and removes its path. Also records the wipe of its
 * file, which the next start finishes if the app is ended meanwhile. Writes before its first wait.
 */
export async function emptyViewOnce(message: MessageRecord, account: string): Promise<void> {
  const { created, type } = message;
  const content = pathFinder(visualContentOf(message.content).path);
  await Promise.all([
    content && dbService.addMediaUpdates({ created, type, content }),
    dbService.emptyViewOnce(message, account),
  ]);
}

/** The account has opened it on another device, so nothing of it stays on this one, or on the server for it. */
export async function forgetViewOnce(key: MessageKey, account: string): Promise<void> {
  const stored = await dbService.getMessagebyCreated(key, account);
  if (!stored?.metaData.viewOnce || stored.metaData.viewOnceViewed || stored.isMsgDeleted) return;
  await commitAndTell(
    () => emptyViewOnce(stored, account),
    () => forgoFile(stored),
  );
  await destroyViewOnce(stored);
}
