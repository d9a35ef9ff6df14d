import * as categories from "./categories";
import * as packs from "./packs";
import * as stickers from "./stickers";
import * as wallpapers from "./wallpapers";

const { selectStickers, ...catalogue } = stickers;

export const stickerOperations = { ...catalogue, ...categories, ...packs, ...wallpapers };
