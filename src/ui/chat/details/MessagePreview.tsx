/*
 * Draws one message by its type, for pages outside the chat. Types that only the chat can draw are
 * left to innerView if the caller gives one; the rest go through contentOf into a bubble. There,
 * missing media is dealt with first, so the switch over the types sees only messages whose content
 * can be shown.
 */
import type { ReactNode } from "react";
import { isMediaMissingFromBackup, wordsOf } from "@/core/helpers/content";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { Words } from "@/ui/kit/Words";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { Bubble } from "../bubbles/frame/Bubble";
import { captionOf } from "../bubbles/pictures/Caption";
import { MediaNotRestoredComponent } from "../bubbles/resend/MessageDeliveryFailedComponent";
import { PicturePreview } from "../media/pictures/PicturePreview";
import { VoicePlayer } from "../media/voice/VoicePlayer";
import { isUnreadable } from "../message/states";
import { TextInnerComponent } from "../text/TextInnerComponent";
import styles from "./details.module.css";

/** These show only as the chat draws them, in `innerView`. */
const DRAWN_BY_CHAT = [EMsgTypes.sticker, EMsgTypes.shareContact, EMsgTypes.groupLink] as const;

/**
 * A type guard, not a plain boolean: it takes these three types out of the union, which the switch
 * in contentOf relies on.
 */
function isDrawnByChat(type: string): type is (typeof DRAWN_BY_CHAT)[number] {
  return DRAWN_BY_CHAT.some((drawn) => drawn === type);
}

/**
 * maxNoOfLines has an effect on text messages only, and innerView on the types in DRAWN_BY_CHAT
 * only.
 */
interface PreviewProps {
  message: MessageRecord;
  maxNoOfLines?: number;
  /** Draws the message as the chat does. */
  innerView?: () => ReactNode;
}

function contentOf({ message, maxNoOfLines }: PreviewProps): ReactNode {
  const { type } = message;
  // Has to come before the check below, whose general sentence would otherwise stand in for any of
  // these messages that has no media available.
  if (isMediaMissingFromBackup(message)) return <MediaNotRestoredComponent message={message} />;
  // Text is exempt, as it has no media to wait for.
  if (type !== EMsgTypes.text && !message.isMediaAvailable) {
    return <em>{translateText("MESSAGE_DETAIL_MODAL_ONE")}</em>;
  }
  const unavailable = <em>{translateText("MESSAGE_KIND_UNAVAILABLE")}</em>;
  // A sticker gets here when no innerView was given, and ends with this sentence.
  if (!hasTrait(type, "content") || isDrawnByChat(type)) return unavailable;
  switch (type) {
    case EMsgTypes.text:
      return (
        <TextInnerComponent
          message={message}
          content={wordsOf(message)}
          maxNoOfLines={maxNoOfLines}
        />
      );
    case EMsgTypes.file:
      return (
        <span className={styles.file} data-testid="imageMessage_LinearGradient_2">
          <Icon name="Document-01" />
          <span className="one-line">{message.imageMetaData.fileName}</span>
        </span>
      );
    case EMsgTypes.voice:
      return <VoicePlayer message={message} />;
    case EMsgTypes.image:
    case EMsgTypes.video:
    case EMsgTypes.multiImages:
      return <PicturePreview message={message} />;
    case EMsgTypes.vemmoMediaFile:
      return unavailable;
    // Reached by no known type. A new type with the "content" trait fails the type check here
    // until it has a case or is listed in DRAWN_BY_CHAT.
    default:
      return type satisfies never;
  }
}

/** A message by itself, away from its chat. */
export function MessagePreview(props: PreviewProps) {
  const { message, innerView } = props;
  if (innerView && isDrawnByChat(message.type)) return innerView();
  return (
    <Bubble message={message} isFirstInRun showArrow data-testid="appButton_LinearGradient_1">
      <div dir="auto">{contentOf(props)}</div>
      {isUnreadable(message) && (
        <div dir="auto">
          <Words text={captionOf(message, false)} />
        </div>
      )}
    </Bubble>
  );
}
