import { type ComponentProps, useEffect, useEffectEvent, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { getMediaType } from "@/messaging/chats/lines";
import type { BannerSender } from "@/messaging/control/ports";
import { onErased } from "@/messaging/files/erasure";
import { FirstCharComponent, GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { Words } from "@/ui/kit/Words";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import { type MessageDraft, messageFrom } from "@/wire/records/message";
import { dismissKeyboard } from "../keyboard";
import styles from "./banner.module.css";
import { cutBannerOff, expandBannerChannel, hideBanner, hideBannerChannel } from "./banners";
import { TopNotificationInputBar } from "./TopNotificationInputBar";

interface TopNotificationProps {
  friend: BannerSender;
  message: MessageDraft;
  isMentioned?: boolean;
  /** Still drawn while it slides out, but no longer there for anybody. */
  isLeaving?: boolean;
  /** What follows a drag. The field for an answer is left to the selection of its text. */
  swipe?: ComponentProps<"div">;
  onPress?(): void;
  /** Without it the message can't be answered here. */
  onReply?(): void;
  /** Called when a message that can't be shown here is expanded. */
  callback?(): void;
  messageCallback?(text: string): void;
  /** Hears of each change to the answer. */
  onWrite?: ((text: string) => void) | undefined;
  /** The field for the answer has gone. */
  onLeave?(): void;
}

function SenderPicture({ friend }: { friend: BannerSender }) {
  if (friend.groupName) return <GroupAvatar group={{ imageUrl: friend.imageUrl }} size={50} />;
  return (
    <span className={styles.picture}>
      <FirstCharComponent user={friend} size={45} />
      <Icon name="ChatSelected" size={20} className={styles.chatMark} />
    </span>
  );
}

/** Names the sender and the kind of message. What a text says shows only once it is expanded. */
export function TopNotificationComponent({ friend, ...props }: TopNotificationProps) {
  const message = messageFrom(props.message);
  const { userName, userNumber, userAlias, groupName, hideQuon: showsNumber } = friend;
  // A stranger is saved under his number, which he may hide.
  const isUnsaved = userName === formatNumber(userNumber);
  const isNamed = !isSpecialNumber(userNumber) && (!isUnsaved || showsNumber || !userAlias);
  const isPlainText =
    message.type === EMsgTypes.text && message.messageType === EMsgSendTypes.normal;
  const [isHidden, setHidden] = useState(false);
  const [isExpanded, setExpanded] = useState<boolean>();

  useLocalEvent(hideBannerChannel(message.created), () => setHidden(true));
  useLocalEvent(expandBannerChannel(message.created), (expand) => {
    if (isHidden || isExpanded !== undefined) return;
    setExpanded(expand);
    if (expand && !isPlainText) props.callback?.();
  });
  const watchWords = useEffectEvent(() => onErased(message, currentUserNumber(), cutBannerOff));
  useEffect(() => (isPlainText ? watchWords() : undefined), [isPlainText]);
  if (isHidden) return null;

  function text(): string {
    if (props.isMentioned) return translateText("MENTIONED_YOU");
    if (isExpanded && isPlainText) return message.content;
    return getMediaType(message, message.content, userName.trim());
  }

  function reply({ value }: { value: string }): void {
    dismissKeyboard();
    hideBanner();
    props.messageCallback?.(value);
  }

  return (
    <div inert={props.isLeaving} className={styles.card} data-testid="messageBanner">
      <div {...props.swipe} className={styles.head}>
        <button type="button" className={styles.summary} onClick={props.onPress}>
          <SenderPicture friend={friend} />
          <span className={styles.lines}>
            {isUnsaved && <b className="one-line">{userAlias}</b>}
            {groupName && <b className="one-line">{groupName}</b>}
            {isNamed && <b className="one-line">{userName}</b>}
            <span className={styles.text}>
              <Words text={text()} />
            </span>
          </span>
        </button>
        {isExpanded ? (
          <IconButton name="Cross-01" label={translateText("CLOSE")} onClick={hideBanner} />
        ) : (
          props.onReply && (
            <IconButton name="reply" label={translateText("REPLY")} onClick={props.onReply} />
          )
        )}
      </div>
      {isExpanded && !props.isLeaving && (
        <TopNotificationInputBar
          otherUser={friend}
          myMessageCallback={reply}
          onWrite={props.onWrite}
          onLeave={props.onLeave}
        />
      )}
    </div>
  );
}
