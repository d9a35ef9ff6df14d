import { askModal, EAllModals } from "@/core/modals";
import { dbService } from "@/db";
import { stickerContentOf } from "@/messaging/stickers/content";
import { EMsgTypes } from "@/wire/enums";
import type { StickerRecord } from "@/wire/records/sticker";
import type { ChatSession } from "../session/types";

declare module "@/core/modals" {
  interface ModalProps {
    /** Answers with the chosen sticker, or with none when it is only closed. */
    StickersModal: { callBack(sticker?: StickerRecord): void };
  }
}

/** Asks for a sticker and sends it. */
export async function pickStickerFor(session: ChatSession): Promise<void> {
  const sticker = await askModal(EAllModals.StickersModal, "callBack", {});
  if (!sticker) return;
  const isStored = await session.send(stickerContentOf(sticker), EMsgTypes.sticker);
  if (isStored) await dbService.updateStickerSentCount(sticker.stickerCode);
}
