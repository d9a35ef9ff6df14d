/** What travels as the content of a sticker message. */
import { globalState } from "@/core/globalState";
import { recordFrom } from "@/wire/json";
import type { MessageRecord } from "@/wire/records/message";
import { type StickerRecord, toSticker } from "@/wire/records/sticker";

/**
 * The size is the app's one setting for all stickers, not a property of this one. The picture's
 * own data is left out: the receiver fetches it by `stickerUrl`.
 */
export function stickerContentOf(sticker: StickerRecord): string {
  const { categoryIcon, categoryName, categoryCode, stickerCode } = sticker;
  const { stickerName, stickerUrl, extenshion } = sticker;
  const { height: stickerHeight, width: stickerWidth } = globalState.stickerSize;
  return JSON.stringify({
    categoryIcon,
    categoryName,
    stickerCode,
    stickerName,
    stickerUrl,
    extenshion,
    categoryCode,
    stickerHeight,
    stickerWidth,
  });
}

/** Undefined for a content that names none. */
export function stickerIn({ content }: Pick<MessageRecord, "content">): StickerRecord | undefined {
  const sticker = toSticker(recordFrom(content));
  // Both are needed, since the address says where to fetch the file and the name is the fallback
  // for storing it.
  return sticker.stickerName && sticker.stickerUrl ? sticker : undefined;
}
