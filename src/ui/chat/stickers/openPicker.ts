/*
 * Opens the sticker picker for a chat and sends what was chosen. The version of the partner's app
 * decides between a sticker message and a picture of the sticker. Both ways answer whether
 * something was stored, and that decides whether the sticker's count goes up.
 */
import { toastFailure } from "@/api/tellFailure";
import { askModal, EAllModals } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { stickerContentOf } from "@/messaging/stickers/content";
import { hasSupportForStickers } from "@/services/server/versions";
import { returnToField } from "@/ui/shell/keyboard";
import { EMsgTypes } from "@/wire/enums";
import type { StickerRecord } from "@/wire/records/sticker";
import { partnerOf } from "../session/peer";
import { sendFile } from "../session/sending";
import type { ChatSession } from "../session/types";
import { pictureOf } from "./asPicture";

declare module "@/core/modals" {
  interface ModalProps {
    /** Answers with the chosen sticker, or with none when it is only closed. */
    StickersModal: { callBack(sticker?: StickerRecord): void };
  }
}

async function sendAsPicture(session: ChatSession, sticker: StickerRecord): Promise<boolean> {
  try {
    // What is left beside `file` is the width and the height, which travel as the image's
    // metadata.
    const { file, ...size } = await pictureOf(sticker);
    // The `await` keeps a failed sending inside this `try`; with a bare `return` the rejection
    // would pass the `catch` by.
    return await sendFile(session, { type: EMsgTypes.image, paths: [file], imageMetaData: size });
  } catch (error) {
    toastFailure("Drawing a sticker", error, translateText("STICKER_NOT_LOADED"));
    return false;
  }
}

/** Asks for a sticker and sends it, as a picture where the partner's app is older than stickers. */
export async function pickStickerFor(session: ChatSession): Promise<void> {
  const sticker = await returnToField(() => askModal(EAllModals.StickersModal, "callBack", {}));
  if (!sticker) return;
  // A missing partner and an empty version both become undefined, so the check has one value for
  // "not known".
  const version = partnerOf(session.get())?.appVersion || undefined;
  const isStored = hasSupportForStickers(version)
    ? await session.send(stickerContentOf(sticker), EMsgTypes.sticker)
    : await sendAsPicture(session, sticker);
  // Runs for either way of sending, but not after a closed picker or a drawing that failed.
  if (isStored) await dbService.updateStickerSentCount(sticker.stickerCode);
}
