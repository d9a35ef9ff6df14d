/** Makes the local files of an unsent media message ready for their upload. */
import { replaceUrlYarvo } from "@/core/media/mediaPaths";
import { device } from "@/device";
import { toBase64 } from "@/wire/bytes";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { prepareVideoForResend } from "./video";

/**
 * The whole file is held in memory, first as bytes and then as base64 text.
 */
export async function base64fromLocalFilePath(path: string): Promise<string> {
  const file = await device.files.read(replaceUrlYarvo(path.replace("/Yarvo//Yarvo", "/Yarvo/")));
  return toBase64(new Uint8Array(await file.arrayBuffer()));
}

export async function withPreparedMedia(
  message: MessageRecord,
  signal: AbortSignal,
): Promise<MessageRecord> {
  // `metaCompression` is recorded even for a video that was left as it was, so its presence means
  // that an earlier attempt has dealt with the file. Other types pass through unchanged.
  const isAsPicked = message.type === EMsgTypes.video && !message.metaData.metaCompression;
  return isAsPicked ? prepareVideoForResend(message, signal) : message;
}
