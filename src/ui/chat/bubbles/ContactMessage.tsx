/*
 * Draws a shared contact as a card with avatar, name and number, from which the reader can open or
 * add that person. The number in the message's content carries it all: it finds the known person,
 * whose record then replaces the card's own details for avatar and name. Without a number the card
 * is disabled and says that it can't be read.
 */
import { useReducer } from "react";
import { toastFailure } from "@/api/tellFailure";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { openProfile } from "@/services/contacts/openProfile";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { formatNumber } from "@/wire/numbers";
import styles from "./bubbles.module.css";
import type { BubbleProps } from "./frame/bubbleProps";
import { CardBubble } from "./frame/CardBubble";
import { hasSavedName, nameOf } from "./people/names";
import { sharedContactOf } from "./people/sharedContact";
import { useKnownPerson } from "./people/usePerson";

export function ContactMessage(props: BubbleProps) {
  const { message } = props;
  // Content that failed to decrypt is not parsed; the card is built from an empty text instead.
  const card = sharedContactOf(message.isDecryptionFailed ? "" : message.content);
  const person = useKnownPerson(card.userNumber) ?? card;
  // The count itself is not read. Raising it renders the card again, so that `hasSavedName` is
  // asked anew once the add screen calls back.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const isSaved = hasSavedName(person);

  function add(): void {
    const params = {
      isIamHisFriend: false,
      prefilledNumber: card.userNumber,
      prefilledName: card.userAlias,
      callback: redraw,
    };
    navigationEmit({ type: "navigate", routeName: Screens.searchByYarvoNumber, params });
  }

  async function open(): Promise<void> {
    try {
      // The add screen is the fallback for a person without a saved name. For a saved one, a
      // profile that doesn't open ends the tap here.
      if (!(await openProfile(card.userNumber)) && !isSaved) add();
    } catch (error) {
      toastFailure("Opening a shared contact", error, translateText("CONTACT_CARD_FAILED"));
    }
  }

  return (
    <CardBubble
      bubble={props}
      avatar={<FirstCharComponent user={person} size={40} />}
      words={
        <>
          <b className={classNames("one-line", !isSaved && styles.unsaved)}>
            {card.userNumber ? nameOf(person) : translateText("CONTACT_CARD_UNREADABLE")}
          </b>
          <span className={classNames("quon", styles.number)}>{formatNumber(card.userNumber)}</span>
        </>
      }
      disabled={!card.userNumber}
      onOpen={open}
    >
      {!message.isMine && !isSaved && card.userNumber && (
        <button type="button" className={styles.addContact} onClick={add}>
          <Icon name="Plus-01" size={16} />
          {translateText("ADD_TO_CONTACTS")}
        </button>
      )}
    </CardBubble>
  );
}
