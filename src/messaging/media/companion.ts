/*
 * Passes a message's file to the companion app, as its path and a JSON request with the file's key
 * and details. If the app isn't installed, the caller's `whenMissing` runs, or else an alert.
 */
import { alertService } from "@/core/alerts";
import { pathFinder } from "@/core/media/mediaPaths";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import type { MessageRecord } from "@/wire/records/message";

const sayItIsMissing = () => alertService.show(translateText("COMPANION_NOT_INSTALLED"));

/** Only the companion app can read its files. */
export async function openInCompanion(
  row: MessageRecord,
  userNumber: string,
  whenMissing = sayItIsMissing,
): Promise<void> {
  const { content, vemmoMeta: fileKey } = row;
  const filePath = pathFinder(content);
  const { fileExtension, size: fileSize, vemmoID, fileType } = row.metaData;
  // "a/b.c" gives "b". Without a slash it is undefined, and JSON.stringify then leaves the field
  // out.
  const fileName = content.split("/")[1]?.split(".")[0];
  const file = { filePath, fileKey, fileExtension, fileSize, fileName, vemmoID, fileType };
  const request = JSON.stringify({ ...file, userNumber, isMine: row.isMine });
  if ((await device.transfers.openInVemmo(filePath, request)) === "not_installed") whenMissing();
}
