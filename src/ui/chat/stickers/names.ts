import type { StickerRecord } from "@/wire/records/sticker";

/** "STK-WORDS-THANK_YOU" is "thank you", for whoever can't see it. */
export function nameOfSticker({ stickerName }: StickerRecord): string {
  return stickerName
    .slice(stickerName.lastIndexOf("-") + 1)
    .replaceAll("_", " ")
    .toLowerCase();
}
