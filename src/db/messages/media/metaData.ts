import { tolerate } from "@/core/debugLog";
import { MEDIA_NOT_RESTORED_FLAG } from "@/core/helpers/content";
import { EMsgTypes } from "@/wire/enums";
import type { MediaMetaData, MessageKey } from "@/wire/records/message";
import { currentAccount } from "../../engine/account";
import { getDB } from "../../engine/connection";
import { ALIVE, and, byKey, ifFleeting, typeIn } from "../filter";
import { findMessage, messagesBy, setColumns } from "../rows";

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

/**
 * For files that the backup doesn't hold, or in no readable form. Nobody else has to hear of it, the
 * backup's own journal included, and there may be thousands.
 */
export async function markMediaNotRestored(
  keys: readonly MessageKey[],
  account: string,
): Promise<void> {
  const connection = await getDB();
  const set = `isMediaAvailable = 0, forceCalculateMessageHeightFlag = 1, metaData = ${NOTED}`;
  const statements = keys.map((key) => {
    const { sql, params } = and(byKey(account, key), ALIVE);
    return { sql: `UPDATE ${messagesBy("byKey")} SET ${set} WHERE ${sql}`, params };
  });
  for (let at = 0; at < statements.length; at += ROWS_AT_ONCE) {
    await connection.transaction(statements.slice(at, at + ROWS_AT_ONCE));
  }
}
