/** Where a message's files lie, and how none is left behind that no message names. */
import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { uuidv4 } from "@/core/helpers/random";
import { deleteLocalFiles, deleteMessageFiles, type MediaOwner } from "@/core/media/mediaFiles";
import { resolveMediaPath, stillPathOf } from "@/core/media/mediaPaths";
import { dbService } from "@/db";
import { device } from "@/device";
import { TransferError } from "@/device/transfer/types";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { type MessageRecord, mediaPathsOf, visualContentOf } from "@/wire/records/message";

const PLAIN_ENDING = /^[a-z0-9]{1,10}$/i;
const ENDINGS: Readonly<Record<string, string>> = {
  [EMsgTypes.image]: "jpg",
  [EMsgTypes.multiImages]: "jpg",
  [EMsgTypes.video]: "mp4",
  [EMsgTypes.voice]: "m4a",
};

type Described = Pick<MessageRecord, "type" | "imageMetaData" | "metaData">;

/** The sender chooses a document's file ending. */
export function endingOf({ type, imageMetaData, metaData }: Described): string {
  const named = String(ENDINGS[type] ?? imageMetaData.fileType ?? metaData.fileExtension ?? "");
  const ending = named.replace(/^\./, "");
  return PLAIN_ENDING.test(ending) ? ending : "bin";
}

export async function isOnPhone(path: string | undefined): Promise<boolean> {
  return path !== undefined && (await device.files.stat(path))?.isDirectory === false;
}

/** What fails since the file has gone meanwhile says so. */
export function unlessGone<Result>(path: string, work: Promise<Result>): Promise<Result> {
  return work.catch(async (error: unknown) => {
    throw (await isOnPhone(path)) ? error : new TransferError("missing");
  });
}

export async function readLocal(named: string): Promise<Blob> {
  const path = resolveMediaPath(named);
  if (!path) throw new TransferError("missing");
  return unlessGone(path, device.files.read(path));
}

/** The content of a row with other files and the same caption. */
export function contentWith(
  row: Pick<MessageRecord, "type" | "content">,
  paths: readonly string[],
) {
  const [path = ""] = paths;
  if (row.type === EMsgTypes.multiImages) return JSON.stringify(paths);
  if (!hasTrait(row.type, "captioned")) return path;
  return JSON.stringify({ text: "", ...visualContentOf(row.content), path });
}

/** Overwrites and deletes the files that erased messages name, as far as they are media files. */
export async function deleteFilesForMessages(messages: readonly MediaOwner[]): Promise<void> {
  for (const { created, type, content } of messages) {
    for (const path of mediaPathsOf({ type, content })) {
      await deleteLocalFiles(path, { created, type });
    }
  }
  // Deletes the files that were noted with the rows. That may have to wait for the files of a whole chat.
  void dbService.deleteNotedFiles();
}

export interface LooseFiles {
  /** A new path in the folder of the message's type. */
  name(ending: string): Promise<string>;
  /** Takes charge of an existing file. Call it in the commit by which a row stops naming it. */
  release(path: string): Promise<void>;
  /** Call it in the commit by which a row comes to name these files. */
  keep(paths: readonly string[]): Promise<unknown>;
}

/** Wipes that were begun in this run. Whoever began them finishes them, or has done so. */
const ofThisRun = new Set<string>();

/**
 * Files that aren't kept are deleted when `work` ends, and after a success nobody waits for that.
 * Each is recorded for a wipe before its first byte is written, so after a kill it is deleted at
 * the next start.
 */
export async function withLooseFiles<Result>(
  type: string,
  work: (loose: LooseFiles) => Promise<Result>,
): Promise<Result> {
  const loose = new Set<string>();
  async function release(path: string): Promise<void> {
    ofThisRun.add(path);
    await dbService.addMediaUpdates({ created: path, type: EMsgTypes.file, content: path });
    loose.add(path);
  }
  async function keepOne(path: string): Promise<void> {
    await dbService.removeMediaUpdate(path);
    loose.delete(path);
  }
  async function name(ending: string): Promise<string> {
    const folder = type === EMsgTypes.vemmoMediaFile ? "/vemmoMedia" : "";
    const path = `${globalState.directoryUrl}${folder}/${uuidv4()}.${ending}`;
    await release(path);
    return path;
  }

  async function clearUp(): Promise<void> {
    for (const path of loose) {
      const removed = device.files
        .deleteLocalFiles([path, stillPathOf(path)])
        .then(() => dbService.removeMediaUpdate(path));
      await tolerate("Removing a transfer's file", removed);
    }
  }

  try {
    const result = await work({
      name,
      release,
      keep: (paths) => Promise.all(paths.map(keepOne)),
    });
    void clearUp();
    return result;
  } catch (error) {
    await clearUp();
    throw error;
  }
}

/** Finishes the wipes that a stopped app left half done. */
export async function getPendingMediaUpdatesAndProcessThem(): Promise<void> {
  const wipes = await dbService.getPendingMediaUpdates();
  await deleteMessageFiles(wipes.filter(({ content }) => !ofThisRun.has(content)));
  await dbService.deleteNotedFiles();
}
