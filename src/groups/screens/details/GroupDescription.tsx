/*
 * Shows a group's description in folded form, or a button for an admin to write one while there is
 * none. The button opens a modal and hands it the callbacks it works with, one to close it and one
 * to save the text.
 */
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { FoldedWords } from "@/ui/kit/FoldedWords";
import type { ChatDetails } from "@/wire/records/conversation";
import styles from "./details.module.css";

function describe({ chatId }: ChatDetails): void {
  emitModalData("GroupDescriptionModal", true, {
    closeCallBack: () => emitModalData("GroupDescriptionModal", false),
    // The promise of `setProfile` is returned, so the modal can wait for it and stay open if it
    // fails.
    onDescriptionUpdate: (description) => groupActions.setProfile(chatId, { description }),
  });
}

/** Where there is none, an admin can write one. */
export function GroupDescription({ group, isAdmin }: { group: ChatDetails; isAdmin: boolean }) {
  const { groupDescription } = group;
  if (groupDescription) {
    const { description } = styles;
    // With the text as its key, a changed description mounts a new `FoldedWords` instead of
    // keeping the old one's state.
    return <FoldedWords key={groupDescription} text={groupDescription} className={description} />;
  }
  if (!isAdmin) return null;
  return (
    <TextButton onClick={() => describe(group)}>
      {translateText("ADD_GROUP_DESCRIPTION")}
    </TextButton>
  );
}
