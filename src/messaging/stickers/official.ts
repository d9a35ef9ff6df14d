/** What comes without being asked for: anybody's stickers, and the official accounts' files. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { TransferError } from "@/device/transfer/types";
import { EMsgTypes } from "@/wire/enums";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { readLiving } from "../files/erasure";
import { onDownload } from "../media/download";
import { stickerIn } from "./content";
import { openSticker, sentFile } from "./files";

/**
 * The row is marked only once the picture has been opened, so a failed download leaves it among
 * those still to be fetched. Writing the file to disk may still be under way by then.
 */
async function downloadSticker(row: MessageRecord, account: string): Promise<void> {
  const sticker = stickerIn(row);
  if (!sticker) throw new TransferError("missing");
  await openSticker(sentFile(sticker));
  await dbService.updateDownload(row, { isMediaDownloaded: true, mediaProgress: 100 }, account);
}

/** What fails is tried again at the next connection, and when it is shown. */
export async function downloadMarketingMediaandUpdateMessage(message: MessageKey): Promise<void> {
  // Taken before the first wait, so that the row is read and updated for the same account even if
  // another signs in meanwhile.
  const account = requireCurrentUser();
  const row = await readLiving(message, account);
  if (row?.type === EMsgTypes.sticker) await downloadSticker(row, account);
  else if (row) await onDownload(row);
}

export async function downloadPendingMarketingMessages(): Promise<void> {
  if (!currentUserNumber()) return;
  // `match` gives null for a text without digits, and then the built-in numbers serve. A text such
  // as "12,34" gives "12" and "34".
  const listed = prefs.SPECIAL_YARVO_NUMBERS.get().match(/\d+/g) ?? globalState.specialNumbers;
  const rows = await dbService.getNotDownloadedMediaMessagesForSpecialNumbers(listed);
  // Not awaited: one failure doesn't stop the others, and this resolves before the files are
  // there.
  for (const row of rows ?? []) {
    inBackground("Downloading a medium", downloadMarketingMediaandUpdateMessage(row));
  }
}
