/*
 * Makes the words that stand in for a message once its time on the server is over. The type
 * chooses a sentence and the name of a limit, the limit is read from the global state when it is
 * needed, and its length in words goes into the sentence.
 */
import { globalState } from "@/core/globalState";
import { durationText, type TextKey, translateText } from "@/core/texts";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait, type TypeWith } from "@/wire/messageTypes";

type Limit = Extract<keyof typeof globalState, `${string}ExpiryTime`>;

type Expiry = readonly [TextKey, Limit];

const OF_FILES: Record<TypeWith<"uploaded">, Expiry> = {
  [EMsgTypes.image]: ["IMAGE_DELIVERY_FAILED", "imageExpiryTime"],
  [EMsgTypes.multiImages]: ["IMAGE_DELIVERY_FAILED", "imageExpiryTime"],
  [EMsgTypes.video]: ["VIDEO_DELIVERY_FAILED", "videoExpiryTime"],
  [EMsgTypes.voice]: ["VOICE_DELIVERY_FAILED", "VoiceExpiryTime"],
  [EMsgTypes.file]: ["DOCUMENT_DELIVERY_FAILED", "DocumentsExpiryTime"],
  [EMsgTypes.vemmoMediaFile]: ["DOCUMENT_DELIVERY_FAILED", "DocumentsExpiryTime"],
};
const OF_ANY_OTHER: Expiry = ["TEXT_DELIVERY_FAILED", "TextsExpiryTime"];

/** How long the server keeps something, in words. */
export function timeLimitText(hours: number): string {
  // An infinite or NaN limit can't be told in days; a limit of 72 hours goes on as 3.
  if (!Number.isFinite(hours)) return translateText("UNTIL_DELIVERED");
  return durationText(hours / 24, "day");
}

/** What stands in place of a message that the server kept no longer. */
export function expiryText(type: string): string {
  const [text, limit] = hasTrait(type, "uploaded") ? OF_FILES[type] : OF_ANY_OTHER;
  return translateText(text, timeLimitText(globalState[limit]));
}
