import { device } from "@/device";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { mediaPathsOf } from "@/wire/records/message";
import { EListners } from "../channels";
import { corePorts } from "../corePorts";
import { tolerate, writeLogToFile } from "../debugLog";
import { emitLocalEvent } from "../events";
import { globalState } from "../globalState";
import { getLocalFilePath, resolveInside, resolveMediaPath, stillPathOf } from "./mediaPaths";
import { revokeMediaUrl } from "./objectUrls";

// Nothing here rejects: a file that won't go is logged, and the ones after it still go.

/** A message, or the record of a wipe that was cut short. */
export interface MediaOwner {
  created: string;
  type: string;
  content?: unknown;
}

/** A chat of years has thousands, and whatever else is written waits for each lot. */
const DELETED_AT_ONCE = 100;

function confine(path: unknown): string[] {
  const resolved = resolveMediaPath(path);
  if (!resolved && path) writeLogToFile("Refused to delete a path outside the media folder");
  return resolved ? [resolved] : [];
}

/** The record of a wipe holds its file's absolute path where a message holds its content. */
function isWipeRecord({ type, content }: MediaOwner): boolean {
  return hasTrait(type, "ownsFiles") && typeof content === "string" && content.startsWith("/");
}

/** Where a file lies while it is overwritten, so that whoever still wants it finds it missing rather than noise. */
const asideOf = (path: string) => `${path}.wiped`;
const wipedWith = (path: string) => [path, asideOf(path)];

function filesOf(owner: MediaOwner): string[] {
  const { type, content } = owner;
  return isWipeRecord(owner)
    ? confine(content).flatMap(wipedWith)
    : mediaPathsOf({ type, content }).flatMap(confine);
}

/** A sender may well name a folder, such as the one with all the stickers: only files go. */
async function removeFiles(paths: readonly string[]): Promise<boolean> {
  const removed = device.files.removeFiles(paths).then(() => true);
  const haveGone = await tolerate("Deleting media files", removed, false);
  if (haveGone) emitLocalEvent(EListners.roomMade);
  return haveGone;
}

async function deleteFiles(paths: readonly string[]): Promise<boolean> {
  const stills = paths.map(stillPathOf);
  for (const file of [...paths, ...stills]) revokeMediaUrl(file);
  // Files go first and their stills second, since a still that is just being made checks that its
  // file is still there.
  const outcomes = [await removeFiles(paths), await removeFiles(stills)];
  return outcomes.every(Boolean);
}

const deleteFile = (path: string) => deleteFiles([path]);

async function moveAside(path: string, aside: string): Promise<void> {
  // A folder has no size, nor has a file that is missing.
  if (!(await device.files.sizeOfFiles([path]))) return;
  try {
    await device.files.move(path, aside);
  } catch (error) {
    // Another wipe, whose turn came first, may have taken it.
    if (await device.files.exists(path)) throw error;
  }
}

/** With its still, which shows the same, and with what a wipe that was cut short has moved. */
async function overwrite(path: string): Promise<void> {
  const aside = asideOf(path);
  const moves = [
    [path, aside],
    [stillPathOf(path), stillPathOf(aside)],
  ] as const;
  for (const [from, to] of moves) {
    await moveAside(from, to);
    await device.files.overwrite(to);
  }
}

/** True once nothing of it is left. */
async function wipe(path: string): Promise<boolean> {
  await tolerate("Overwriting a media file", overwrite(path));
  return deleteFiles(wipedWith(path));
}

/**
 * Overwrites and deletes one file of a message. A record stands for the duration, from which
 * `deleteMessageFiles` finishes the job after a crash.
 */
export async function deleteLocalFiles(
  relativePath: string,
  { created, type }: MediaOwner,
): Promise<void> {
  const [path] = confine(relativePath);
  if (!path) return;
  // Records are unique by `created`, and each picture of an album needs one of its own.
  const recordId = type === EMsgTypes.multiImages ? `${created}:${path}` : created;
  const record = { created: recordId, type, content: path };
  await tolerate("Recording a wipe", corePorts.db.addMediaUpdates(record));
  if (await wipe(path)) await forgetWipe(recordId);
}

async function forgetWipe(recordId: string): Promise<void> {
  await tolerate("Dropping the record of a wipe", corePorts.db.removeMediaUpdate(recordId));
}

/** Deletes the single file of each message, and finishes the wipes whose records it is given. */
export async function deleteMessageFiles(owners: readonly MediaOwner[]): Promise<void> {
  for (const owner of owners) {
    if (isWipeRecord(owner)) {
      const gone = await Promise.all(confine(owner.content).map(wipe));
      if (gone.every(Boolean)) await forgetWipe(owner.created);
    } else if (owner.type !== EMsgTypes.multiImages) await deleteFiles(filesOf(owner));
  }
}

/** Deletes every file of the messages, without overwriting and without a record. True if all went. */
export async function deleteMessageFilesWithoutAddingGarbage(
  messages: readonly MediaOwner[],
): Promise<boolean> {
  const paths = [...new Set(messages.flatMap(filesOf))];
  let haveGone = true;
  for (let first = 0; first < paths.length; first += DELETED_AT_ONCE) {
    haveGone = (await deleteFiles(paths.slice(first, first + DELETED_AT_ONCE))) && haveGone;
  }
  return haveGone;
}

export async function deleteLocalFilesWithoutAddingGarbage(relativePath: string): Promise<void> {
  for (const path of confine(relativePath)) await deleteFile(path);
}

type Picture = { [Place in "imageUrl" | "thumbLocalUrl"]?: string | null | undefined };

/** Removes this phone's copies of a person's or a group's picture that has been replaced or removed. */
export async function forgetPicture({ imageUrl, thumbLocalUrl }: Picture): Promise<void> {
  if (imageUrl) await deleteFile(getLocalFilePath(imageUrl));
  if (thumbLocalUrl) await deleteLocalFilesWithoutAddingGarbage(thumbLocalUrl);
}

export async function deleteFromFolder(folder: string, name: string): Promise<void> {
  const path = resolveInside(folder, name);
  if (path) await deleteFile(path);
}

export function deleteWallpaperFromDirectorybyName(name: string): Promise<void> {
  return deleteFromFolder(globalState.wallpaperDirectory, name);
}
