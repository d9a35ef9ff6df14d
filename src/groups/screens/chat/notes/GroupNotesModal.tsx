/*
 * Shows a group's note in a dialog and stores it while it is being typed. Title, open state and
 * group come from the chat's session, and closing sets isShowingNotes back to false. Inside, Note
 * reads the stored text first; from then on each change restarts a timer. The timer and the
 * unmounting end in the same save, which takes the unsaved text out of one shared ref.
 */
import { useEffect, useRef, useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { showLimitModal } from "@/services/menus/limitModal";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextArea } from "@/ui/kit/fields/TextArea";
import { Dialog } from "@/ui/kit/layers/Dialog";
import { useGroup, useGroupSession } from "../context";
import styles from "./notes.module.css";

/**
 * Counted from the last change: with typing at 0, 300 and 600 ms the first two timers are
 * cancelled, and the note is written once, at 1300 ms.
 */
const SAVED_AFTER_MS = 700;

type Saving = "idle" | "saved" | "failed";

/** A note that nobody else reads. It saves itself, also when it is closed in mid-word. */
function Note({ groupId }: { groupId: string }) {
  // Null until the note has been read; a group without one gives an empty text, which opens the
  // field. After a failed read it stays null, so nothing can be typed over the stored note.
  const [text, setText] = useState<string | null>(null);
  const [saving, setSaving] = useState<Saving>("idle");
  const pending = useRef<{ text: string; timer: ReturnType<typeof setTimeout> } | null>(null);
  // Passed uncalled, so React asks for it at the first render and keeps the account under which
  // the note was opened.
  const [account] = useState(currentUserNumber);

  useEffect(() => {
    let isShown = true;
    dbService.getGroupNoteByGroupId(groupId).then(
      (stored) => isShown && setText(stored ?? ""),
      (error: unknown) =>
        alertFailure("Reading a group's note", error, translateText("SOMETHING_WENT_WRONG")),
    );
    return () => {
      isShown = false;
    };
  }, [groupId]);

  const save = useRef(async () => {
    const unsaved = pending.current;
    // Emptied before the write is awaited, so that words typed meanwhile keep their own entry and
    // a second call finds nothing to write.
    pending.current = null;
    // Once another account is in use, the text is dropped rather than written there.
    if (!unsaved || currentUserNumber() !== account) return;
    clearTimeout(unsaved.timer);
    try {
      await dbService.updateGroupNoteByGroupId(groupId, unsaved.text);
      setSaving("saved");
    } catch (error) {
      logFailure("Saving a group's note", error);
      setSaving("failed");
    }
  }).current;

  // The ref keeps save the same function across renders, so this cleanup waits for the unmounting
  // and doesn't run after every keystroke.
  useEffect(() => () => void save(), [save]);

  function change(value: string): void {
    setText(value);
    setSaving("idle");
    clearTimeout(pending.current?.timer);
    pending.current = { text: value, timer: setTimeout(save, SAVED_AFTER_MS) };
  }

  return (
    <>
      {text === null ? (
        // What is typed before the note has been read would replace it.
        <div className={styles.field} />
      ) : (
        <TextArea
          autoFocus
          className={styles.field}
          dir="auto"
          aria-label={translateText("GROUP_NOTES")}
          placeholder={translateText("PLEASE_TYPE_HERE")}
          value={text}
          onChange={({ currentTarget }) => change(currentTarget.value)}
          data-testid="groupNotes_TextInput_1"
        />
      )}
      <p role="status" className={styles.state} data-state={saving}>
        {saving === "failed" ? translateText("GROUP_NOTE_FAILED") : translateText("AUTO_SAVED")}
      </p>
    </>
  );
}

export function GroupNotesModal() {
  const session = useGroupSession();
  const isOpen = useGroup(({ isShowingNotes }) => isShowingNotes);
  const groupId = useGroup(({ chatId }) => chatId);
  const groupName = useGroup(({ chat }) => chat.groupName);
  const title = translateText("NOTES", groupName);

  return (
    <Dialog
      open={isOpen}
      label={title}
      className={styles.card}
      onClose={() => session.set({ isShowingNotes: false })}
      data-testid="groupNotes"
    >
      <header className={styles.header}>
        <h2 className="one-line grow">{title}</h2>
        <IconButton
          name="info"
          label={translateText("LIMIT_MODAL_TEN")}
          onClick={() => showLimitModal("group_notes_info")}
        />
        <IconButton
          name="Cross-01"
          label={translateText("CLOSE")}
          onClick={() => session.set({ isShowingNotes: false })}
        />
      </header>
      <Note groupId={groupId} />
    </Dialog>
  );
}
