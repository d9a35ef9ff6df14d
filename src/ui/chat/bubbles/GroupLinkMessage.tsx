/*
 * Draws a group invitation as a card with the group's avatar, its name and the link written out.
 * The invite link decides whether the card is usable: without one it is disabled, shows a text
 * saying so in place of the name, and leaves out the link line.
 */
import { useState } from "react";
import { translateText } from "@/core/texts";
import { checkGroupLinkValidOrNot } from "@/services/links/groupInvitations";
import { GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { Words } from "@/ui/kit/Words";
import styles from "./bubbles.module.css";
import type { BubbleProps } from "./frame/bubbleProps";
import { CardBubble } from "./frame/CardBubble";
import { sharedGroupOf } from "./people/sharedGroup";

/** An invitation to a group. A tap asks the server whether it still holds. */
export function GroupLinkMessage(props: BubbleProps) {
  const { message } = props;
  const [isAsking, setAsking] = useState(false);
  // The copy blanks the content for this call only; the message record itself stays as it is.
  const card = sharedGroupOf(message.isDecryptionFailed ? { ...message, content: "" } : message);

  async function open(): Promise<void> {
    // Disables the card while the answer is awaited, so a second tap can't start a second check.
    setAsking(true);
    await checkGroupLinkValidOrNot(card.inviteLink);
    setAsking(false);
  }

  return (
    <CardBubble
      bubble={props}
      avatar={<GroupAvatar group={card} size={40} />}
      words={
        <>
          <b className="one-line" dir="auto">
            {card.inviteLink ? card.groupName : translateText("GROUP_LINK_UNREADABLE")}
          </b>
          <span className="one-line">{translateText("YARVO_GROUP_INVITE")}</span>
        </>
      }
      disabled={!card.inviteLink || isAsking}
      onOpen={open}
    >
      {card.inviteLink && (
        <p className={styles.groupLink}>
          {translateText("GROUP_LINK_")}{" "}
          <u>
            <Words text={card.inviteLink} />
          </u>
        </p>
      )}
    </CardBubble>
  );
}
