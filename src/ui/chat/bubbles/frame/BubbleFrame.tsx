/*
 * Lays out one message's row and wires its gestures. The message's state is boiled down to a few
 * flags, and one `content` is built from them; it fills both the bubble on screen and the inert
 * copy that the press menu asks for. The swipe hook works on the row element, while the countdown
 * is given the bubble element. What stands beside the bubble is chosen last, and not for an erased
 * message.
 */
import { type ReactNode, useId, useRef } from "react";
import { useIsSocketConnected } from "@/core/state/socket";
import { getAccurateTime } from "@/core/time/clock";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import {
  hasFailed,
  hasFileToSend,
  hasUploadFailed,
  waitsForConnection,
} from "../../message/deliveryMarks";
import {
  canBeAnswered,
  hasReactions,
  isErased,
  isNoteToSelf,
  isUnreadable,
} from "../../message/states";
import { ReactionOnMessage } from "../../reactions/ReactionOnMessage";
import { useChatSession } from "../../session/context";
import { Countdown } from "../disappearing/Countdown";
import { hasExpired, isDisappearing } from "../disappearing/expiry";
import { useAuthor } from "../people/author";
import { replyingToOf } from "../quote/quotedMessages";
import { RepliedMessageParentComponent } from "../quote/RepliedMessageParentComponent";
import { MessageDeliveryFailedComponent } from "../resend/MessageDeliveryFailedComponent";
import { ResendButton } from "../resend/ResendButton";
import { Bubble, type BubbleLook } from "./Bubble";
import styles from "./BubbleFrame.module.css";
import type { BubbleProps } from "./bubbleProps";
import { SelectMark, useIsSelecting } from "./SelectMark";
import { useBubblePress } from "./useBubblePress";
import { useSwipeToReply } from "./useSwipeToReply";

interface FrameProps extends BubbleProps {
  look?: BubbleLook | undefined;
  /** The children don't show the message yet, so seeing them doesn't start a disappearing one's clock. */
  isStandIn?: boolean;
  /** Buttons on the bubble's free side, where no countdown or resend mark stands. */
  beside?: ReactNode;
  className?: string | undefined;
  children: ReactNode;
}

/** Only a file that isn't up follows the connection: without one it waits, and can be discarded. */
function WhileConnected({ message, children }: { message: MessageRecord; children: ReactNode }) {
  // Read here and not in the frame, so that a message with no file to send doesn't subscribe its
  // row to the connection.
  const isWaiting = waitsForConnection(message, useIsSocketConnected());
  return isWaiting ? <ResendButton message={message} /> : children;
}

/** What every message stands in: its side and shape, its gestures, and all that hangs on it. */
export function BubbleFrame(props: FrameProps) {
  const { look, isStandIn = false, beside, className, children, ...place } = props;
  const { message } = place;
  const session = useChatSession();
  const isSelecting = useIsSelecting();
  const author = useAuthor(message);
  const id = useId();
  const row = useRef<HTMLElement>(null);
  const bubble = useRef<HTMLDivElement>(null);

  const isLive = !isErased(message);
  const isShown = !isUnreadable(message);
  const isReacted = isLive && hasReactions(message);
  // Spreading `false` adds no keys, so for an unreadable message `shape` has neither `look` nor
  // `className`: the failure notice stands in for the children they were meant for.
  const shape = { ...place, ...(isShown && { look, className }) };
  const content = isShown ? (
    <>
      {isLive && replyingToOf(message) && <RepliedMessageParentComponent message={message} />}
      {children}
    </>
  ) : (
    <MessageDeliveryFailedComponent message={message} />
  );

  // A function, so the copy is built only when the menu draws it. It has no `id` or `ref`, which
  // stay with the bubble in the row.
  const press = useBubblePress(message, () => (
    <Bubble {...shape} inert>
      {content}
    </Bubble>
  ));
  const canReply = !isSelecting && canBeAnswered(message);
  // Without `onReply` the hook returns no handlers, so a row that can't be answered, or is being
  // selected, doesn't move.
  const swipe = useSwipeToReply(row, {
    isTaken: () => session.kind.takesChange(session.get(), "answer", [message]),
    onReply: canReply ? () => session.reply(message) : undefined,
  });

  // This has to stay below the hooks: React needs the same ones in the same order at each drawing,
  // also at the one where the message has expired.
  if (hasExpired(message, getAccurateTime())) return null;

  // The first match wins: a resend button for a failure, then a countdown, then `beside`. A
  // disappearing message therefore never shows `beside`, even when it is readable and nothing is
  // being selected.
  function aside(): ReactNode {
    const needsResending = isNoteToSelf(message) ? hasUploadFailed(message) : hasFailed(message);
    if (needsResending) return <ResendButton message={message} />;
    const usual = isDisappearing(message) ? (
      <Countdown message={message} bubble={bubble} isReadable={isShown && !isStandIn} />
    ) : (
      isShown && !isSelecting && beside
    );
    // The wrapper may still replace the usual content with a resend button while the file waits
    // for a connection.
    if (!hasFileToSend(message)) return usual;
    return <WhileConnected message={message}>{usual}</WhileConnected>;
  }

  return (
    <article
      ref={row}
      data-testid={`message_${message.created}`}
      className={classNames(styles.row, message.isMine && styles.own, isReacted && styles.reacted)}
    >
      {isSelecting && <SelectMark message={message} labelId={id} />}
      {swipe.isPulled && <Icon name="reply" className={styles.reply} />}
      <div {...swipe.handlers} className={styles.slide}>
        <Bubble
          {...shape}
          {...press}
          ref={bubble}
          id={id}
          role="group"
          aria-labelledby={id}
          tabIndex={isSelecting ? -1 : 0}
          className={classNames(styles.bubble, look && styles[look], shape.className)}
        >
          <span className={styles.author}>{author.name}: </span>
          {content}
          {isReacted && <ReactionOnMessage message={message} />}
        </Bubble>
        {isLive && aside()}
      </div>
    </article>
  );
}
