/*
 * Gathers the sticker functions of two modules into the one object that the `StickerEngine` type
 * describes.
 */
import type { StickerEngine } from "../engines";
import {
  downloadMarketingMediaandUpdateMessage,
  downloadPendingMarketingMessages,
} from "./official";
import { proceedStickersValidation } from "./sync";

export const engine: StickerEngine = {
  downloadMarketingMediaandUpdateMessage,
  downloadPendingMarketingMessages,
  proceedStickersValidation,
};
