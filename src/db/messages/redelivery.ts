import { hasTrait } from "@/wire/messageTypes";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { pickColumns } from "../engine/statements";
import { ALIVE, and, byKey, ifFleeting, where } from "./filter";
import { jsonColumn, selectMessages, setColumns } from "./rows";
import { fieldsWritten } from "./written";

const REPEATED = fieldsWritten("repeated");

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

/** A picture's caption may have been edited before any key opened the rest. */
function contentOf(copy: MessageRecord, stored: MessageRecord): string {
  if (!stored.edited || !hasTrait(stored.type, "captioned")) return copy.content;
  const { text } = visualContentOf(stored.content);
  return JSON.stringify({ ...visualContentOf(copy.content), text });
}

/** Takes from a second copy what the first lacked: readable content, or a new address and key. */
export async function mergeRedelivery(account: string, copy: MessageRecord): Promise<void> {
  const key = byKey(account, copy);
  const [stored] = await selectMessages(key);
  if (!stored || isAhead(stored, copy)) return;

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
