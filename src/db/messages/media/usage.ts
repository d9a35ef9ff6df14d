/*
 * Measures what an account's media amount to, in messages and in bytes. The count comes from the
 * rows alone, while the size goes from rows to the paths in their content and on to the files on
 * the device.
 */
import { tolerate } from "@/core/debugLog";
import { resolveMediaPath } from "@/core/media/mediaPaths";
import { device } from "@/device";
import { mediaPathsOf } from "@/wire/records/message";
import { readCount, readRows } from "../../engine/execute";
import { and, type Filter, ofAccount, typeHas } from "../filter";

/** Messages whose one file lies on the phone. */
export function mediaOnPhone(account: string): Filter {
  // An own message counts whatever its download flags say; a received one needs both, so a file
  // that is fetched but still encrypted is left out.
  const here = "(isMine = 1 OR (isMediaDownloaded = 1 AND isMediaDecrypted = 1))";
  return and(ofAccount(account), typeHas("oneFile"), here);
}

export function getMediaCounts(account: string): Promise<number> {
  const { sql, params } = mediaOnPhone(account);
  return readCount(`SELECT count(*) FROM messages WHERE ${sql}`, params);
}

export async function pathsIn({ sql, params }: Filter): Promise<string[]> {
  const select = `SELECT type, content FROM messages WHERE ${sql}`;
  return (await readRows<{ type: string; content: unknown }>(select, params)).flatMap(mediaPathsOf);
}

/** The bytes that an account's pictures and videos take. */
export async function getTotalMediaSize(account: string): Promise<number> {
  const visuals = and(ofAccount(account), typeHas("captioned"));
  const paths = await tolerate("Listing the media", pathsIn(visuals), []);
  // A path that resolves to nothing becomes an empty list, which `flatMap` drops.
  const files = paths.flatMap((path) => resolveMediaPath(path) ?? []);
  return tolerate("Measuring the media", device.files.sizeOfFiles(files), 0);
}
