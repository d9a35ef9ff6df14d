import { isImageOrVideo } from "@/core/helpers/content";
import type { TextKey } from "@/core/texts";
import { mediaStateOf } from "@/messaging/media";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { isErased } from "../../message/states";
import { startsWhenShown } from "../disappearing/clockRules";
import { hasExpired, waitsToBeSeen } from "../disappearing/expiry";

/**
 * The search begins only where a run of blanks does, or a text full of them would hold its reader
 * up.
 */
const LINE_BREAKS = /(?<!\s)\s*\n\s*/g;

/** More than any quote has room for. */
const LONGEST_QUOTE = 1000;

/** Each reply to a text lays it out again, and some endless ones take a phone seconds every time. */
export const beginningOf = (text: string) => text.slice(0, LONGEST_QUOTE);

/** Without empty lines, which would take the place of words. */
export function inLines(text: string, lines: number): string {
  return text.replace(LINE_BREAKS, lines === 1 ? " " : "\n");
}

/** What a quote says in place of a message that it may not or cannot show. */
export function absenceOf(quoted: MessageRecord, now: number): TextKey | undefined {
  if (!quoted.isMediaAvailable) return "QUOTE_EXPIRED";
  if (hasExpired(quoted, now)) return "MESSAGE_DISSAPEARED";
  if (isErased(quoted)) return quoted.isMine ? "YOU_DELETED_THIS_MESSAGE" : "MESSAGE_DISSAPEARED";
  if (quoted.isDecryptionFailed) return "WAITING_FOR_DELIVERY";
  // In the quote it could be read for ever: only the message's own bubble starts its clock.
  return waitsToBeSeen(quoted) && startsWhenShown(quoted) ? "DISAPPEARS_ONCE_SEEN" : undefined;
}

export function isReceivedViewOnce({ isMine, metaData }: MessageRecord): boolean {
  return !isMine && metaData.viewOnce === true;
}

/** What a tap on the quote does. Only a file is worth a look without leaving the reply. */
export function tapOn(quoted: MessageRecord): "open" | "jump" | "preview" {
  if (isReceivedViewOnce(quoted)) {
    if (quoted.metaData.viewOnceViewed) return "jump";
    const isReady =
      quoted.isMediaDownloaded && quoted.isMediaAvailable && !quoted.isDecryptionFailed;
    return isImageOrVideo(quoted.type) && isReady ? "open" : "jump";
  }
  // An own file may have been sent from another device, and still wait to be fetched here.
  const isWhole = mediaStateOf(quoted) === "ready" && (!quoted.isMine || quoted.isMediaUploaded);
  return hasTrait(quoted.type, "uploaded") && isWhole ? "preview" : "jump";
}
