/*
 * Shows the attach button of a chat and the sheet of things that can be attached. The button holds
 * the open state and works out the rows from the chat's state; the sheet merely draws them and
 * reports the chosen method. That method picks an action, which gets the session of the chat that
 * the button stands in.
 */
import { memo, useState } from "react";
import { EListners } from "@/core/channels";
import { translateText } from "@/core/texts";
import { type AttachmentMethod, attachmentsFor } from "@/services/menus/attachments";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { moveFocusByArrows } from "@/ui/kit/gestures/arrowKeys";
import { isSecondTap } from "@/ui/kit/gestures/doubleTap";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import { Cover } from "@/ui/kit/layers/Cover";
import { Scrim } from "@/ui/kit/layers/Layer";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useFocusEffect } from "@/ui/shell/navigation/place";
import { EMsgSendTypes } from "@/wire/enums";
import { useChat, useChatSession } from "../session/context";
import { ATTACHMENT_ACTIONS, isSwitchedOn } from "./attachmentActions";
import styles from "./attachments.module.css";

/**
 * Derived from the function's result, so the rows can't drift from what the menu service returns.
 */
type Row = ReturnType<typeof attachmentsFor>[number];

function iconOf({ icon }: Row): IconName {
  // Two of the service's icon names differ from those of the icon set; the others serve as they
  // are.
  if (icon === "STICKERS") return "ChatStickersMsg";
  return icon === "FADE_MODE" ? "timer" : icon;
}

interface SheetProps {
  open: boolean;
  rows: readonly Row[];
  /**
   * The sheet doesn't close itself after a choice, so the owner has to do that.
   */
  onChoose(method: AttachmentMethod): void;
  onClose(): void;
}

function ChatAttachmentOptions({ open, rows, onChoose, onClose }: SheetProps) {
  return (
    <Cover
      open={open}
      onClose={onClose}
      label={translateText("ATTACH")}
      animation="fade"
      transparent
      className={styles.sheet}
    >
      <Scrim clear onPress={onClose} />
      <div role="menu" className={styles.rows} onKeyDown={(event) => moveFocusByArrows(event, "y")}>
        {rows.map((row) => (
          <button
            key={row.method}
            type="button"
            role="menuitem"
            className={styles.row}
            onClick={() => onChoose(row.method)}
          >
            <span className={classNames(styles.plate, row.method === "fadeMode" && styles.fading)}>
              <Icon name={iconOf(row)} duotone />
            </span>
            <span data-testid="actionSheet_Text_1">{translateText(row.label)}</span>
          </button>
        ))}
      </div>
      <IconButton
        name="close"
        label={translateText("CLOSE")}
        className={styles.close}
        onClick={onClose}
      />
    </Cover>
  );
}

/** The sheet belongs to this button, so what is chosen can't go to another open chat. */
export const AttachButton = memo(({ isGroup }: { isGroup: boolean }) => {
  const session = useChatSession();
  const isNoteToSelf = useChat((state) => state.isNoteToSelf);
  // A duration of 0 means that messages don't fade. Any positive one changes both the button's
  // look and the kind of rows offered.
  const isFading = useChat(({ bubbleDuration }) => bubbleDuration > 0);
  const [isOpen, setOpen] = useState(false);
  // Closing is idempotent, so the listeners below may call it while the sheet is shut.
  const close = () => setOpen(false);
  useLocalEvent(EListners.appStateListner, (state) => state === "background" && close());
  // Nothing happens on gaining focus: `close` is returned as the cleanup, so it runs when the
  // focus goes or the button unmounts.
  useFocusEffect(() => close);

  // The kind decides which rows the service gives; these are then narrowed to the ones switched on
  // for this sort of chat.
  const kind = isFading ? EMsgSendTypes.bubble : EMsgSendTypes.normal;
  return (
    <>
      <IconButton
        name="Plus-01"
        label={translateText("ATTACH")}
        variant="accent"
        aria-haspopup="dialog"
        className={classNames(isFading && styles.fading)}
        onClick={(event) => !isSecondTap(event) && setOpen(true)}
      />
      <ChatAttachmentOptions
        open={isOpen}
        rows={attachmentsFor(kind, isNoteToSelf).filter((row) => isSwitchedOn(row.method, isGroup))}
        onClose={close}
        onChoose={(method) => {
          // Asked for before the action starts, so the sheet goes even if that throws.
          close();
          ATTACHMENT_ACTIONS[method](session);
        }}
      />
    </>
  );
});
