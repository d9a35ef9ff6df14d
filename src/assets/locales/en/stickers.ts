/**
 * Supplies the English wording for stickers, with the sticker's description going in at {0}.
 */
export const stickers = {
  STICKER_NAMED: "Sticker: {0}",
  STICKER_NOT_LOADED: "Couldn’t load this sticker.",
  STICKERS_NOT_HERE: "The stickers aren’t here yet.",
  NO_RECENT_STICKERS: "Stickers you send will be here.",
} as const;
