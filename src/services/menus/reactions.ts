import { tolerate } from "@/core/debugLog";
import { EAllModals, emitModalData } from "@/core/modals";
import { reactionPictures } from "@/core/theme/pictures";
import { dbService } from "@/db";
import type { ReactionRow } from "@/db/reactions/reactions";
import type { MessageRecord, ReactionMap } from "@/wire/records/message";
import { reactionKeyOf } from "@/wire/records/reactions";

declare module "@/core/modals" {
  interface ModalProps {
    ReactionModal: {
      reactions: ReactionMap;
      /** The message that was reacted to; a post has none. */
      message?: MessageRecord;
      /** Takes my reaction back, where that is possible. */
      onRemove?: (() => void) | undefined;
      isFromGroup?: boolean;
      dbReactionRows?: ReactionRow[];
      callBack(): void;
    };
  }
}

/** The address of a reaction's picture. The key comes from a peer, and may name none. */
export function getReaction(key: string): string | undefined {
  const known = reactionKeyOf(key);
  return known && reactionPictures[known];
}

export type ReactedTo = { reactions: ReactionMap } & (
  | { isPost: true }
  | { message: MessageRecord; isFromGroup: boolean; onRemove: (() => void) | undefined }
);

const rowsOf = (message: MessageRecord) =>
  tolerate("Reading a message's reactions", dbService.getReactionsByMessageId(message), []);

const callBack = () => emitModalData(EAllModals.ReactionModal, false);

/** Shows who reacted to a message or a post, or hides that again. */
export async function showMessageReactionModal(show: boolean, target?: ReactedTo): Promise<void> {
  if (!show || !target) return callBack();
  const rows = "message" in target ? { dbReactionRows: await rowsOf(target.message) } : {};
  emitModalData(EAllModals.ReactionModal, true, { ...target, ...rows, callBack });
}
