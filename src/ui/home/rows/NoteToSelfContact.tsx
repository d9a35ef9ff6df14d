/*
 * Draws the entry for the own notes among the contacts. The row and its button share one handler,
 * which opens the chat of the current user with the profile from `corvelService`.
 */
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { translateText } from "@/core/texts";
import { createChatID } from "@/messaging/friends/lookup";
import { openQuickChat } from "@/services/chat/opening";
import { NoteToSelfAvatar } from "@/ui/kit/avatar/Avatar";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { ListRow } from "@/ui/kit/rows/ListRow";
import styles from "./rows.module.css";

/**
 * While concealing, it shows a general failure message and stops there: no chat id is built and no
 * chat is opened. Otherwise the opening runs on without being awaited.
 */
function openNotes(): void {
  // A row that does nothing would give a decoy away.
  if (isConcealing()) alertService.show(translateText("REQUEST_FAILED"));
  else void openQuickChat(createChatID(requireCurrentUser()), corvelService.get());
}

export function NoteToSelfContact() {
  return (
    <ListRow
      data-testid="noteToSelfContact"
      className={styles.contact}
      leading={<NoteToSelfAvatar size={45} />}
      title={translateText("NOTE_TO_SELF")}
      subtitle={translateText("NOTE_TO_SELF_DESCRIPTION")}
      actions={<IconButton name="Message" label={translateText("OPEN_CHAT")} onClick={openNotes} />}
      onClick={openNotes}
    />
  );
}
