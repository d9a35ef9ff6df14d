/** The sender chooses every path and address in a message, and this phone later follows them. */
import { globalState } from "@/core/globalState";
import { isMemberOf } from "@/wire/enumeration";
import { EStickerExtension } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { type MediaMetaData, mediaMetaDataFrom, mediaPathsOf } from "@/wire/records/message";

const WEB_ADDRESS = /^https?:\/\//;
/** The store takes whatever follows the name of these folders for a file on this phone. */
const MEDIA_FOLDER = /(Yarvo|vemmoMedia)\//;
const PLAIN_FILE_NAME = /^[\w-]{1,100}$/;
const LOOPBACK = /^(127\.0\.0\.1|(.+\.)?localhost)$/;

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

/** Without the paths that the file had on its sender's phone. */
export function remoteMediaMetaData(value: unknown): MediaMetaData {
  const { thumbPath, originalMediaPath, ...rest } = mediaMetaDataFrom(value);
  return thumbPath && isRemote(thumbPath) ? { ...rest, thumbPath } : rest;
}

/** Every name of this machine reaches the same server. */
function serverOf(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined;
  const { protocol, hostname, port } = new URL(address);
  return `${protocol}//${LOOPBACK.test(hostname) ? "localhost" : hostname}:${port}`;
}

/** A sticker is fetched unasked, and saved under the name that it brings. */
export function isSafeSticker(content: string): boolean {
  const { stickerName, extenshion, stickerUrl } = recordFrom(content);
  if (typeof stickerName !== "string" || typeof stickerUrl !== "string") return false;
  return (
    PLAIN_FILE_NAME.test(stickerName) &&
    isMemberOf(EStickerExtension, extenshion) &&
    WEB_ADDRESS.test(stickerUrl) &&
    serverOf(stickerUrl) === serverOf(globalState.apiUrls.stickerApi)
  );
}
