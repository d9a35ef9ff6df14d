import { hasTrait } from "@/wire/messageTypes";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { pickColumns } from "../engine/statements";
import { ALIVE, and, byKey, ifFleeting, where } from "./filter";
import { jsonColumn, selectMessages, setColumns } from "./rows";
import { fieldsWritten } from "./written";

const REPEATED = fieldsWritten("repeated");

/**
 * Whether the stored message lacks something that a second copy of it may bring. Its author's app chooses the id, and could
 * name another of his messages by it, or the line of a call, which may stand on this person's side.
 */
function isIncomplete(stored: MessageRecord, copy: MessageRecord): boolean {
  const isSame = stored.type === copy.type && stored.isMine === copy.isMine;
  return isSame && (stored.isDecryptionFailed || hasTrait(stored.type, "uploaded"));
}

/** Whether the stored message has come further than a second copy of it. */
function isAhead(stored: MessageRecord, copy: MessageRecord): boolean {
  return (
    (stored.edited && !stored.isDecryptionFailed) ||
    stored.metaData.viewOnceViewed === true ||
    (stored.isMediaDownloaded && !copy.isMediaDownloaded) ||
    // The stored message's file has been fetched.
    (stored.imageMetaData.originalMediaPath !== undefined && !copy.isMediaDownloaded) ||
    (copy.isDecryptionFailed && !stored.isDecryptionFailed) ||
    (copy.myOwnSyncMessage && !stored.myOwnSyncMessage)
  );
}

/** A caption that can be read changes by an edit alone, which may have come before any key opened the rest. */
function contentOf(copy: MessageRecord, stored: MessageRecord): string {
  const isUnread = stored.isDecryptionFailed && !stored.edited;
  if (isUnread || !hasTrait(stored.type, "captioned")) return copy.content;
  const { text } = visualContentOf(stored.content);
  return JSON.stringify({ ...visualContentOf(copy.content), text });
}

/** Takes from a second copy what the first lacked: readable content, or a new address and key. */
export async function mergeRedelivery(account: string, copy: MessageRecord): Promise<void> {
  const key = byKey(account, copy);
  const [stored] = await selectMessages(key);
  if (!stored || !isIncomplete(stored, copy) || isAhead(stored, copy)) return;

  await setColumns(
    {
      ...pickColumns(copy, REPEATED),
      content: contentOf(copy, stored),
      metaData: jsonColumn({ ...stored.metaData, ...copy.metaData }),
      imageMetaData: jsonColumn({ ...stored.imageMetaData, ...copy.imageMetaData }),
      mediaHash: copy.mediaHash || undefined,
      vemmoMeta: copy.vemmoMeta || undefined,
      nmk: copy.nmk || undefined,
      forceCalculateMessageHeightFlag: copy.content !== stored.content || undefined,
    },
    // An edit or a finished download may land between the read and this write.
    and(key, ALIVE, ifFleeting(stored), where("ifnull(content, '') = ?", stored.content)),
  );
}
