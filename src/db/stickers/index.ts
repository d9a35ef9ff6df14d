/*
 * Gathers the operations of five modules into one object, without the helpers that the modules
 * export for one another.
 */
import * as categories from "./categories";
import * as packs from "./packs";
import * as stickers from "./stickers";
import * as uncalled from "./uncalled";
import * as wallpapers from "./wallpapers";

const { packUpdate, ...packOperations } = packs;
const { selectStickers, describedBy, LAST_SENT_FIRST, selectWithOwnCounts, ...catalogue } =
  stickers;

export const stickerOperations = {
  ...catalogue,
  ...categories,
  ...packOperations,
  ...wallpapers,
  ...uncalled,
};
