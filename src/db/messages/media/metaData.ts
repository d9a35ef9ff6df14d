import { tolerate } from "@/core/debugLog";
import { MEDIA_NOT_RESTORED_FLAG } from "@/core/helpers/content";
import { getAccurateTime } from "@/core/time/clock";
import { EMsgTypes } from "@/wire/enums";
import { KEPT_FILE_DAYS } from "@/wire/files";
import type { MediaMetaData, MessageKey } from "@/wire/records/message";
import { currentAccount } from "../../engine/account";
import { getDB } from "../../engine/connection";
import { ALIVE, and, byKey, ifFleeting, typeHas, typeIn } from "../filter";
import { findMessage, messagesBy, setColumns, VISUAL } from "../rows";

export async function extendMetaData(key: MessageKey, type: EMsgTypes, members: MediaMetaData) {
  const account = currentAccount();
  const message = await findMessage(and(byKey(account, key), typeIn([type])), { index: "byKey" });
  if (!message) return;
  const imageMetaData = { ...message.imageMetaData, ...members };
  await setColumns({ imageMetaData }, and(byKey(account, message), ALIVE, ifFleeting(message)));
}

/** Remembers the size at which the bubble draws a picture. */
export function updateImageMessageWidthHeightByCreated(
  key: MessageKey,
  { width, height }: { width: number; height: number },
): Promise<void> {
  const size = { smallWidth: width, smallHeight: height, isHeightWidhtUpdated: true };
  return tolerate("Noting a picture's size", extendMetaData(key, EMsgTypes.image, size));
}

const NOT_RESTORED = `{"${MEDIA_NOT_RESTORED_FLAG}":true}`;
const NOTED = `CASE WHEN ifnull(metaData, '') = '' THEN '${NOT_RESTORED}'
  WHEN iif(json_valid(metaData), json_type(metaData), '') = 'object'
    THEN json_patch(metaData, '${NOT_RESTORED}')
  ELSE metaData END`;
const ROWS_AT_ONCE = 200;
const DAY_MS = 24 * 60 * 60 * 1000;

const ADDRESS = "iif(json_valid(imageMetaData), imageMetaData ->> '$.originalMediaPath', '')";
const MAY_BE_ON_SERVER = `ifnull(${ADDRESS}, '') <> '' AND CAST(created AS INTEGER) > ?`;
/** As before it was fetched, so that the next look at it asks the server. */
const REMOTE = `isMediaAvailable = 1, isMediaDownloaded = 0, isMediaDecrypted = 0, mediaProgress = 0,
  content = CASE WHEN type = '${EMsgTypes.multiImages}' THEN json_array(${ADDRESS})
    WHEN ${typeHas("captioned")} THEN json_set(${VISUAL}, '$.path', ${ADDRESS}) ELSE ${ADDRESS} END,
  imageMetaData = json_remove(imageMetaData, '$.originalMediaPath')`;

/**
 * For files that the backup doesn't hold, or in no readable form. One that was received lately may still be had from the
 * server. Nobody else has to hear of it, the backup's own journal included, and there may be thousands.
 */
export async function markMediaNotRestored(
  keys: readonly MessageKey[],
  account: string,
): Promise<void> {
  const connection = await getDB();
  const set = `isMediaAvailable = 0, forceCalculateMessageHeightFlag = 1, metaData = ${NOTED}`;
  const keptSince = getAccurateTime() - KEPT_FILE_DAYS * DAY_MS;
  const statements = keys.flatMap((key) => {
    const { sql, params } = and(byKey(account, key), ALIVE);
    const update = `UPDATE ${messagesBy("byKey")} SET`;
    return [
      { sql: `${update} ${set} WHERE ${sql}`, params },
      {
        sql: `${update} ${REMOTE} WHERE ${sql} AND ${MAY_BE_ON_SERVER}`,
        params: [...params, keptSince],
      },
    ];
  });
  for (let at = 0; at < statements.length; at += ROWS_AT_ONCE) {
    await connection.transaction(statements.slice(at, at + ROWS_AT_ONCE));
  }
}
