/*
 * Draws what stands above the text field while a message is answered or edited. Each component
 * follows one field of the chat state, `replyingTo` or `editing`, draws nothing while it is null,
 * and takes its colours from `bubbleColorsOf`.
 */
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { RepliedMessageComponent } from "../bubbles/quote/RepliedMessageComponent";
import { keepCaret } from "../composer/ChatsendIcon";
import { editableText } from "../composer/editableText";
import { useChat, useChatSession } from "../session/context";
import { TextInnerComponent } from "../text/TextInnerComponent";
import { bubbleColorsOf } from "./bubbleColors";
import styles from "./footer.module.css";

/**
 * Cancelling goes through `session.reply(null)`, which takes no message to mean no reply.
 * `keepCaret` hangs on mouse down because a browser moves the focus then, before the click
 * arrives.
 */
export function ReplyingMessage() {
  const session = useChatSession();
  const message = useChat(({ replyingTo }) => replyingTo);
  if (!message) return null;
  return (
    <section
      aria-label={translateText("REPLYING_TO")}
      className={styles.reply}
      style={bubbleColorsOf(message)}
      data-testid="chatFooter_View_7"
    >
      <div className="grow">
        <RepliedMessageComponent message={message} isReplyingonMessage />
      </div>
      <IconButton
        name="close"
        size={14}
        label={translateText("CANCEL_REPLY")}
        onMouseDown={keepCaret}
        onClick={() => session.reply(null)}
      />
    </section>
  );
}

/** The message as it stands, above the field in which it is changed. */
export function EditedMessage() {
  const message = useChat(({ editing }) => editing);
  // Null while nothing is edited. An empty text is falsy as well, so such a message gets no blank
  // card.
  const text = message && editableText(message);
  if (!text) return null;
  return (
    <div className={styles.edited} style={bubbleColorsOf(message)} data-testid="editedMessage">
      <TextInnerComponent message={message} content={text} maxNoOfLines={5} isRepliedMsg />
    </div>
  );
}
