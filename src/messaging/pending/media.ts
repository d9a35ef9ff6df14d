/** Makes the local files of an unsent media message ready for their upload. */
import { logFailure } from "@/core/debugLog";
import { replaceUrlYarvo } from "@/core/media/mediaPaths";
import { device } from "@/device";
import { toBase64 } from "@/wire/bytes";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { prepareVideoForResend } from "./video";

export async function base64fromLocalFilePath(path: string): Promise<string> {
  const file = await device.files.read(replaceUrlYarvo(path.replace("/Yarvo//Yarvo", "/Yarvo/")));
  return toBase64(new Uint8Array(await file.arrayBuffer()));
}

/** A video is compressed once, and goes as it is when that fails. */
export async function withPreparedMedia(
  message: MessageRecord,
  signal: AbortSignal,
): Promise<MessageRecord> {
  if (message.type === EMsgTypes.video && !message.metaData.metaCompression) {
    try {
      return await prepareVideoForResend(message, signal);
    } catch (error) {
      logFailure("Compressing a video", error);
    }
  }
  return message;
}
