/*
 * Puts at most one notice above the messages: a line for an official account, a card for a
 * stranger, or a note on encryption while the chat is empty. The choice is made from the pair
 * state by a chain of checks whose order matters, and the header only maps the result to a view.
 * The stranger's card acts on the contact through the session and keeps just the state of its own
 * dialog.
 */
import { useState } from "react";
import { inBackground } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { useIsInSupportTeam } from "@/core/state/supportTeam";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { Dialog } from "@/ui/kit/layers/Dialog";
import { Logo } from "@/ui/kit/marks/Brand";
import { addToFriends, blockContact } from "../contact";
import { usePair, usePairSession } from "../context";
import { isPartnerBlocked, type PairState } from "../state";
import styles from "./contactCards.module.css";

function SpecialUserChatHeader() {
  // Chooses only between two wordings; that the account is official was settled in cardOf.
  const isSupport = useIsInSupportTeam(usePair(({ peer }) => peer.person.userNumber));
  return (
    <p className={styles.official} data-theme="light" data-testid="screenShot_View_1">
      <Logo size={20} />
      <span data-testid="screenShot_Text_1">
        {translateText(
          isSupport ? "OFFICIAL_ACCOUNT_YARVO_SUPPORT" : "OFFICIAL_ACCOUNT_YARVO_TEAM",
        )}
      </span>
    </p>
  );
}

/**
 * Stands alone with a style of its own, or without a class inside the stranger's card.
 */
function EncryptionLine({ className }: { className?: string }) {
  return (
    <p className={className}>
      <Icon name="lock-closed" className={styles.lock} />
      {translateText("ALL_MESSAGES_ARE_ENCRYPTED_END_TO_END")}{" "}
      {translateText("MILITARY_GRADE_END_TO_END")}
    </p>
  );
}

/**
 * Holds no state: the OK button and the dialog itself both report through onClose, and the card
 * that owns the flag closes it.
 */
function ChatActionReadMore({ open, onClose }: { open: boolean; onClose(): void }) {
  return (
    <Dialog
      open={open}
      onClose={onClose}
      label={translateText("READ_MORE_ONE")}
      buttons={<AppButton onClick={onClose}>{translateText("OK")}</AppButton>}
    >
      <div className={styles.readMore}>
        <Icon name="Beware" size={45} duotone className={styles.beware} />
        <h2>{translateText("READ_MORE_ONE")}</h2>
        <p>{translateText("READ_MORE_TWO")}</p>
        <p>{translateText("READ_MORE_THREE")}</p>
        <p>{translateText("READ_MORE_FOUR", translateText("ADD_TO_CONTACTS"))}</p>
        <p>{translateText("READ_MORE_FIVE")}</p>
      </div>
    </Dialog>
  );
}

function StrangerCard() {
  const session = usePairSession();
  const alias = usePair(({ peer }) => peer.person.userAlias);
  // A count, not a flag: the card stays inert, out of reach of clicks and focus, until the last
  // cover is gone and the count is back at 0.
  const isCovered = usePair(({ covers }) => covers > 0);
  const [isReading, setReading] = useState(false);
  return (
    <section className={styles.stranger} inert={isCovered} data-testid="unknownContact">
      <h2>{translateText("THIS_YARVO_NUMBER_IS_NOT_IN_YOUR_CONTACTS")}</h2>
      <div className={styles.choices}>
        <AppButton variant="soft" iconName="plus" onClick={() => addToFriends(session)}>
          {translateText("ADD_TO_CONTACTS")}
        </AppButton>
        <AppButton
          variant="danger"
          iconName="Block-01"
          onClick={() => inBackground("Blocking", blockContact(session, true))}
        >
          {translateText("BLOCK")}
        </AppButton>
      </div>
      <p>
        {translateText("NOT_IN_CONTACTS_NOTE", alias)}{" "}
        <button type="button" className={styles.link} onClick={() => setReading(true)}>
          {translateText("READ_MORE")} <span aria-hidden>›</span>
        </button>
      </p>
      <EncryptionLine />
      <ChatActionReadMore open={isReading} onClose={() => setReading(false)} />
    </section>
  );
}

/**
 * The first check that applies wins. A note to self shows nothing even if its number would pass a
 * later check, and an official account keeps its line during an edit, while the other two notices
 * give way to it.
 */
function cardOf(state: PairState) {
  const { userNumber, isInMyContacts } = state.peer.person;
  if (state.isNoteToSelf) return null;
  if (isSpecialNumber(userNumber, true)) return "official";
  if (state.editing) return null;
  // A stranger who is blocked gets no card and falls through to the last check, so an empty chat
  // with him still shows the encryption line.
  if (!isInMyContacts && !isPartnerBlocked(state)) return "stranger";
  // Messages shown ahead count too: 0 stored and 1 ahead make 1, and the line is gone.
  return state.messages.length + state.shownAhead.length === 0 ? "encryption" : null;
}

/** Says above the messages whom one is writing to. */
export function UnknownContactChatHeader() {
  const card = usePair(cardOf);
  if (card === "official") return <SpecialUserChatHeader />;
  if (card === "stranger") return <StrangerCard />;
  // Here the card is either "encryption" or null, and null renders nothing.
  return card && <EncryptionLine className={styles.encryption} />;
}
