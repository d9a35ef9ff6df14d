import { EMsgTypes } from "@/wire/enums";
import { isRecord, parseJson } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import { parseTwiceStringifiedData } from "./json";
import { isSpecialNumber } from "./people";
import { safeTrim } from "./text";

export { visualContentOf as parseImageVideoContent } from "@/wire/records/message";

/** Contents are written by the other side: `text` is text here, whatever came in. */
export interface TextContent {
  text?: string;
  [field: string]: unknown;
}

export const MEDIA_NOT_RESTORED_FLAG = "mediaNotRestored";

export function isImageOrVideo(type: string): boolean {
  return hasTrait(type, "captioned");
}

export function isMediaMessage(type: string): boolean {
  return isImageOrVideo(type) || type === EMsgTypes.file;
}

function isTextContent(value: unknown): value is TextContent {
  return isRecord(value) && (value.text === undefined || typeof value.text === "string");
}

/** The content of a text message as a record, or with `asText` just the words to show. */
export function smartParse(content: unknown, asText: true): string;
export function smartParse(content: unknown, asText?: false): TextContent;
export function smartParse(content: unknown, asText = false): string | TextContent {
  if (content === null || content === undefined) return asText ? "" : {};
  if (isTextContent(content)) return asText ? (content.text ?? "") : content;

  const raw = safeTrim(typeof content === "object" ? JSON.stringify(content) : String(content));
  const parsed = raw.startsWith("{") ? parseJson(raw) : undefined;
  const record = isTextContent(parsed) ? parsed : { text: raw };
  return asText ? (record.text ?? raw) : record;
}

/**
 * The words of a text message. Official accounts wrap theirs in JSON, with a button beside them. Anybody
 * else who writes JSON means all of it.
 */
export function wordsOf({ user, content }: { user: string; content: string }): string {
  return isSpecialNumber(user) ? smartParse(content, true) : safeTrim(content);
}

/** Whether a restore left the message's file behind. */
export function isMediaMissingFromBackup(
  message: { isMediaAvailable?: unknown; metaData?: unknown } | null | undefined,
): boolean {
  if (!message || message.isMediaAvailable) return false;
  const metaData = parseTwiceStringifiedData(message.metaData);
  return isRecord(metaData) && metaData[MEDIA_NOT_RESTORED_FLAG] === true;
}
