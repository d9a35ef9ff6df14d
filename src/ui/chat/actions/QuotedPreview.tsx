/*
 * Shows a quoted message with its author's name, and offers to open its media or to jump to where
 * it stands in the chat. The message comes in as a prop, while the session for the jump comes from
 * context, so this must be rendered inside a chat. Both ways out run in the background.
 */
import { inBackground } from "@/core/debugLog";
import { isMediaMessage } from "@/core/helpers/content";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { classNames } from "@/ui/kit/classNames";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { useAuthor } from "../bubbles/people/author";
import { openMediaViewer } from "../bubbles/pictures/openMediaViewer";
import { MessagePreview } from "../details/MessagePreview";
import { openDocumentViewer } from "../media/documents/open";
import { useChatSession } from "../session/context";
import styles from "./overlay.module.css";

interface QuotedProps {
  message: MessageRecord;
  onLeave(): void;
}

/** A quoted message in full, in the middle of the overlay. */
export function QuotedPreview({ message, onLeave }: QuotedProps) {
  const session = useChatSession();
  const author = useAuthor(message);
  const preview = <MessagePreview message={message} />;

  // Viewing doesn't call onLeave, unlike jumping. A file goes to the document viewer; the other
  // types that get a button, multiImages among them, go to the media viewer.
  function view(): void {
    const open = message.type === EMsgTypes.file ? openDocumentViewer : openMediaViewer;
    inBackground("Opening what is quoted", open(message));
  }

  // Leaving comes first, so the overlay is told to close before the chat starts to move. The
  // message is found by its created value.
  function jump(): void {
    onLeave();
    inBackground("Jumping to a quoted message", session.jumpTo(message.created));
  }

  return (
    <div className={classNames(styles.card, styles.quoted)}>
      <b>{author.name}</b>
      <div className={styles.window}>
        {isMediaMessage(message.type) || message.type === EMsgTypes.multiImages ? (
          <button type="button" onClick={view}>
            {preview}
          </button>
        ) : (
          preview
        )}
      </div>
      <AppButton autoFocus variant="soft" className={styles.jump} onClick={jump}>
        {translateText("GO_TO_MESSAGE")}
      </AppButton>
    </div>
  );
}
