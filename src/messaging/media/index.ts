/** What a bubble asks of its file. The engine is fetched at the first call. */
import { type MessageKey, type MessageRecord, mediaPathsOf } from "@/wire/records/message";
import { mediaEngine } from "../engines";

/** "fetched" is on the phone and still encrypted; "gone" has left the server unfetched. */
export type MediaState = "remote" | "failed" | "fetched" | "ready" | "gone";

/** The server has the file no more, and this phone never had it. */
export const GONE = {
  isMediaDownloading: false,
  isMediaAvailable: false,
  isMediaDownloaded: true,
} as const;

export const isAddress = (path: string): boolean => /^https?:\/\//.test(path);

export function mediaStateOf(row: MessageRecord): MediaState {
  if (!row.isMediaAvailable) return "gone";
  if (mediaPathsOf(row).some(isAddress)) return row.isMediaDownloadFailed ? "failed" : "remote";
  const wasMadeHere = row.isMine && !row.myOwnSyncMessage;
  return wasMadeHere || row.isMediaDownloaded ? "ready" : "fetched";
}

/**
 * Fetches the file, unless it is on the phone. Like the next two it resolves with the row as it is
 * then, and a second caller joins the first. `explainTransfer` has the words for a rejection.
 */
export async function onDownload(message: MessageKey): Promise<MessageRecord> {
  return (await mediaEngine.load()).onDownload(message);
}

/** Makes the fetched file readable and lets the server drop it. */
export async function onDecrypt(message: MessageKey): Promise<MessageRecord> {
  return (await mediaEngine.load()).onDecrypt(message);
}

export async function downloadMedia(message: MessageKey): Promise<MessageRecord> {
  return onDecrypt(await onDownload(message));
}
