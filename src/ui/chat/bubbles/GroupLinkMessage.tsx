import { useState } from "react";
import { translateText } from "@/core/texts";
import { checkGroupLinkValidOrNot } from "@/services/links/groupInvitations";
import { GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { Icon } from "@/ui/kit/icons/Icon";
import type { BubbleProps } from "../list/bubbleProps";
import styles from "./bubbles.module.css";
import { BubbleFrame } from "./frame/BubbleFrame";
import { BubbleMeta } from "./marks/BubbleMeta";
import { sharedGroupOf } from "./people/sharedGroup";

/** An invitation to a group. A tap asks the server whether it still holds. */
export function GroupLinkMessage(props: BubbleProps) {
  const { message } = props;
  const [isAsking, setAsking] = useState(false);
  const card = sharedGroupOf(message.isDecryptionFailed ? { ...message, content: "" } : message);

  async function open(): Promise<void> {
    setAsking(true);
    await checkGroupLinkValidOrNot(card.inviteLink);
    setAsking(false);
  }

  return (
    <BubbleFrame {...props} look="card" isReadable>
      <button
        type="button"
        disabled={!card.inviteLink || isAsking}
        className={styles.contact}
        onClick={open}
      >
        <GroupAvatar group={card} size={40} />
        <span className="grow">
          <b className="one-line" dir="auto">
            {card.inviteLink ? card.groupName : translateText("GROUP_LINK_UNREADABLE")}
          </b>
          <span className="one-line">{translateText("YARVO_GROUP_INVITE")}</span>
        </span>
        <Icon name="caret-right" size={14} />
      </button>
      <div className={styles.cardMeta}>
        <BubbleMeta message={message} />
      </div>
      {card.inviteLink && (
        <p className={styles.groupLink}>
          {translateText("GROUP_LINK_")} <u>{card.inviteLink}</u>
        </p>
      )}
    </BubbleFrame>
  );
}
