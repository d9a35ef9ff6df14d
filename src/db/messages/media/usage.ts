import { tolerate } from "@/core/debugLog";
import { resolveMediaPath } from "@/core/media/mediaPaths";
import { device } from "@/device";
import { type MessageRecord, mediaPathsOf, visualContentOf } from "@/wire/records/message";
import { readCount, readRows } from "../../engine/execute";
import { and, type Filter, ofAccount, typeHas } from "../filter";
import { selectMessages } from "../rows";

const FIXED_FILES = ["Yarvo/thumbnail-Yarvo.png", "Yarvo/YARVO_GARBAGE.txt"];

/** Messages whose one file lies on the phone. */
export function mediaOnPhone(account: string): Filter {
  const here = "(isMine = 1 OR (isMediaDownloaded = 1 AND isMediaDecrypted = 1))";
  return and(ofAccount(account), typeHas("oneFile"), here);
}

export function getMediaCounts(account: string): Promise<number> {
  const { sql, params } = mediaOnPhone(account);
  return readCount(`SELECT count(*) FROM messages WHERE ${sql}`, params);
}

export function getAccountMediaMessages(account: string): Promise<MessageRecord[]> {
  return selectMessages(mediaOnPhone(account));
}

async function pathsIn({ sql, params }: Filter): Promise<string[]> {
  const select = `SELECT type, content FROM messages WHERE ${sql}`;
  return (await readRows<{ type: string; content: unknown }>(select, params)).flatMap(mediaPathsOf);
}

/** The bytes that an account's pictures and videos take. */
export async function getTotalMediaSize(account: string): Promise<number> {
  const visuals = and(ofAccount(account), typeHas("captioned"));
  const paths = await tolerate("Listing the media", pathsIn(visuals), []);
  const files = paths.flatMap((path) => resolveMediaPath(path) ?? []);
  return tolerate("Measuring the media", device.files.sizeOfFiles(files), 0);
}

/** Every file that any account still needs. What isn't listed may be swept away. */
export async function getAppMedia(): Promise<string[]> {
  const [media, portraits] = await Promise.all([
    pathsIn(and(typeHas("ownsFiles"))),
    readRows<{ thumbLocalUrl: string }>(
      `SELECT thumbLocalUrl FROM conversations WHERE isGroup = 1 AND thumbLocalUrl <> ''
       UNION ALL SELECT thumbLocalUrl FROM user WHERE thumbLocalUrl <> ''`,
    ),
  ]);
  const portraitPaths = portraits.map(({ thumbLocalUrl }) => visualContentOf(thumbLocalUrl).path);
  return [...media, ...portraitPaths, ...FIXED_FILES];
}
