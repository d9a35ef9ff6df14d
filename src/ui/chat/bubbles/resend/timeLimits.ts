import { globalState } from "@/core/globalState";
import { durationText, type TextKey, translateText } from "@/core/texts";
import { EMsgTypes } from "@/wire/enums";

type Limit = Extract<keyof typeof globalState, `${string}ExpiryTime`>;

const ANY_MESSAGE: readonly [TextKey, Limit] = ["TEXT_DELIVERY_FAILED", "TextsExpiryTime"];
const EXPIRY_TEXTS = new Map<string, readonly [TextKey, Limit]>([
  [EMsgTypes.image, ["IMAGE_DELIVERY_FAILED", "imageExpiryTime"]],
  [EMsgTypes.video, ["VIDEO_DELIVERY_FAILED", "videoExpiryTime"]],
  [EMsgTypes.voice, ["VOICE_DELIVERY_FAILED", "VoiceExpiryTime"]],
  [EMsgTypes.file, ["DOCUMENT_DELIVERY_FAILED", "DocumentsExpiryTime"]],
]);

/** How long the server keeps something, in words. */
export function timeLimitText(hours: number): string {
  if (!Number.isFinite(hours)) return translateText("UNTIL_DELIVERED");
  return durationText(hours / 24, "day");
}

/** What stands in place of a message that the server kept no longer. */
export function expiryText(type: string): string {
  const [text, limit] = EXPIRY_TEXTS.get(type) ?? ANY_MESSAGE;
  return translateText(text, timeLimitText(globalState[limit]));
}
