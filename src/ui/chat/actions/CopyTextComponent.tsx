import { useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { EListners } from "@/core/channels";
import type { CopyTextToolTipEvent } from "@/core/channels/messageMenus";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import type { ContextAction } from "@/services/menus/contextMenu";
import { getContextMenuMethods } from "@/services/menus/messageActions";
import { classNames } from "@/ui/kit/classNames";
import { Layer } from "@/ui/kit/layers/Layer";
import { usePresence } from "@/ui/kit/layers/usePresence";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { isErased } from "../message/states";
import { ReactionsMenu } from "../reactions/ReactionsMenu";
import { useChat, useChatSession, useTakesChange } from "../session/context";
import { type ChatState, isLockedForMe, isWatched } from "../session/state";
import { ActionRows } from "./ActionRows";
import { LiftedMessage } from "./LiftedMessage";
import { offeredActions } from "./offered";
import styles from "./overlay.module.css";
import { QuotedPreview } from "./QuotedPreview";

type Opening = Extract<CopyTextToolTipEvent, { isShow: true }>;

/** A file's content also names where it lies, which changes as it arrives or is made ready to go. */
const wordsIn = (message: MessageRecord) =>
  hasTrait(message.type, "uploaded") ? visualContentOf(message.content).text : message.content;

/** The message as it is now. Nothing once its words have changed or gone, or the chat is hidden. */
function stillShown(chat: ChatState, opening: Opening): MessageRecord | undefined {
  const { message, isRepliedMsgPreview } = opening;
  if (!isWatched(chat) || isLockedForMe(chat)) return undefined;
  const held = chat.messages.find(({ id }) => id === message.id);
  if (held) return wordsIn(held) === wordsIn(message) && !isErased(held) ? held : undefined;
  // A quoted message may lie further back than the held ones, but its reply is among them.
  const isQuoted = ({ metaData, isRepliedMessageDeleted }: MessageRecord) =>
    metaData.replyingTo === message.created && !isRepliedMessageDeleted;
  return isRepliedMsgPreview && chat.messages.some(isQuoted) ? message : undefined;
}

interface OverlayProps {
  opening: Opening;
  onClosed(): void;
}

function Overlay({ opening, onClosed }: OverlayProps) {
  const session = useChatSession();
  const message = useChat((chat) => stillShown(chat, opening));
  const takes = {
    reply: useTakesChange("answer", opening.message),
    edit: useTakesChange(EMsgTypes.editMessage, opening.message),
  };
  const [isOpen, setOpen] = useState(true);
  const close = () => setOpen(false);
  if (isOpen && !message) close();

  usePresence(isOpen, onClosed);
  useLocalEvent(EListners.copyTextMessageToolTip, ({ isShow }) => isShow || close());
  useLocalEvent(EListners.closeAllModals, close);
  useEffect(() => {
    globalState.copyOptionsVisibleInChat = true;
    globalState.activeContextMessageId = opening.message.created;
    return () => {
      globalState.copyOptionsVisibleInChat = false;
      globalState.activeContextMessageId = "";
    };
  }, [opening]);
  if (!message) return null;

  const choose = (action: ContextAction) => {
    const bubble = { ...opening, onEdit: () => session.edit(message) };
    // The layer hands the focus back first, so that the composer or a sheet can take it.
    flushSync(close);
    queueMicrotask(() =>
      inBackground("A message's action", getContextMenuMethods(action, message, bubble)),
    );
  };

  return (
    <Layer
      label={translateText(opening.isRepliedMsgPreview ? "QUOTED_MESSAGE" : "MESSAGE_ACTIONS")}
      data-testid="messageOverlay"
      className={styles.overlay}
      closing={!isOpen}
      onDismiss={close}
    >
      <div
        aria-hidden
        className={styles.veil}
        onClick={close}
        onWheel={close}
        onTouchMove={close}
        onContextMenu={(event) => event.preventDefault()}
      />
      {opening.isRepliedMsgPreview ? (
        <QuotedPreview message={message} onLeave={close} />
      ) : (
        <LiftedMessage
          bubble={opening}
          isMine={message.isMine}
          isClosing={!isOpen}
          above={
            <ReactionsMenu
              message={message}
              closeContextMenu={close}
              className={classNames(styles.card, styles.above)}
            />
          }
          below={<ActionRows groups={offeredActions(message, takes)} onChoose={choose} />}
        />
      )}
    </Layer>
  );
}

/** Lifts a pressed message out of the list, with its reactions above and its menu below. */
export function CopyTextComponent() {
  const session = useChatSession();
  // Each opening has an overlay of its own, so the end of the last can't close the next.
  const [shown, setShown] = useState<{ turn: number; opening?: Opening }>({ turn: 0 });
  const { turn, opening } = shown;

  useLocalEvent(EListners.copyTextMessageToolTip, (event) => {
    const { chatId, isInFront } = session.get();
    if (!event.isShow || !isInFront || event.message.conversationId !== chatId) return;
    dismissKeyboard();
    setShown({ turn: turn + 1, opening: event });
  });

  return opening && <Overlay key={turn} opening={opening} onClosed={() => setShown({ turn })} />;
}
