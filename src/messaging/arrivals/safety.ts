/** The sender chooses every path and address in a message, and this phone later follows them. */
import {
  type MediaMetaData,
  type MessageMetaData,
  mediaMetaDataFrom,
  mediaPathsOf,
  metaDataFrom,
} from "@/wire/records/message";

const WEB_ADDRESS = /^https?:\/\//;
/** The store takes whatever follows the name of these folders for a file on this phone. */
const MEDIA_FOLDER = /(Yarvo|vemmoMedia)\//;

function climbs(path: string): boolean {
  return path.split(/[/\\]/).includes("..");
}

function isRemote(path: string): boolean {
  return WEB_ADDRESS.test(path) && !MEDIA_FOLDER.test(path) && !climbs(path);
}

/** A local path would show another chat's file here, and erasing the message would delete it. */
export function namesOnlyRemoteFiles(type: string, content: string): boolean {
  // Content that lists no address is stored as it is, and may then be taken for a path.
  const paths = mediaPathsOf({ type, content });
  return paths.length > 0 && paths.every(isRemote);
}

const LONGEST_FILE_NAME = 200;

/**
 * Invisible characters can turn a name round, so that "exe" reads as "pdf". Two of them belong to
 * scripts and emoji, and stay.
 */
function readableName(name: string): string {
  const letters = [...name.replace(/(?![\u200c\u200d])[\p{Cc}\p{Cf}]/gu, "")];
  const ending = letters.slice(-LONGEST_FILE_NAME / 2);
  return letters.length > LONGEST_FILE_NAME
    ? [...letters.slice(0, LONGEST_FILE_NAME / 2), "…", ...ending].join("")
    : letters.join("");
}

/**
 * Leaves out `deletedBy`, since an erasure comes as a message of its own. A companion app's file
 * has its name here.
 */
export function remoteMetaData(value: unknown): MessageMetaData {
  const { deletedBy, ...metaData } = metaDataFrom(value);
  for (const key of ["fileName", "fileExtension"]) {
    const name = metaData[key];
    if (typeof name === "string") metaData[key] = readableName(name);
  }
  return metaData;
}

/** Without the paths that the file had on its sender's phone. */
export function remoteMediaMetaData(value: unknown): MediaMetaData {
  const { thumbPath, originalMediaPath, fileName, ...rest } = mediaMetaDataFrom(value);
  return {
    ...rest,
    ...(fileName && { fileName: readableName(fileName) }),
    ...(thumbPath && isRemote(thumbPath) && { thumbPath }),
  };
}
