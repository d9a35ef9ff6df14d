/*
 * Lays out the welcome as a column of bubbles that all belong to one message: the greeting, the
 * account's number, the two steps, an invitation and a few shortcuts. The buttons either show the
 * ways to add a friend or lead to another place in the app. Nothing here keeps state of its own,
 * so what is drawn depends on `message` and the texts alone.
 */
import type { ReactNode } from "react";
import { AddContactsGradientButtons } from "@/contacts/add/AddContactsGradientButtons";
import { navigationEmit, Screens } from "@/core/navigation";
import { type TextKey, translateText } from "@/core/texts";
import { openFaq, showAddFriendOptions } from "@/ui/home/actions/entries";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import { Logo } from "@/ui/kit/marks/Brand";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { YarvoNumberFormator } from "@/ui/kit/marks/YarvoNumberFormator";
import { Bubble } from "../bubbles/frame/Bubble";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import styles from "./MarketingMessage.module.css";

/**
 * Drawn in this order at the end of the welcome. The label also serves as the React key of its
 * bubble, so no two entries may share one.
 */
const SHORTCUTS: readonly { icon: IconName; label: TextKey; open(): void }[] = [
  {
    icon: "PrivacyIcon",
    label: "PRIVACY_SETTINGS",
    // Wrapped in a function so that it navigates at the click, and not when the module loads.
    open: () => navigationEmit({ type: "navigate", routeName: Screens.allowCallsModal }),
  },
  {
    icon: "ChangePassword",
    label: "SETUP_PASS",
    open: () =>
      navigationEmit({
        type: "navigate",
        routeName: Screens.changePassword,
        params: { showForgotOption: true },
      }),
  },
  { icon: "FAQ", label: "F_A_Q", open: openFaq },
];

/**
 * Returns a fragment, so that the caller chooses the element around it: the first step is a
 * button, the second a plain `<div>` with nothing to press.
 */
function Step({ icon, label, text }: { icon: IconName; label: TextKey; text: TextKey }) {
  return (
    <>
      <Engraving icon={icon} size={64} className={styles.picture} />
      <span>
        <b>{translateText(label)}</b>
        {translateText(text)}
      </span>
    </>
  );
}

/** The welcome that a new account finds in its chat with the team. */
export function MarketingMessage({ message }: BubbleProps) {
  // Every bubble below hangs on this one message, so when its timer is over the whole welcome goes
  // at once.
  if (message.isBubbleTimerFinished) return null;

  // All bubbles share the message, so nothing in it could tell them apart as a key. Those written
  // out below need none, as their places are fixed; the shortcuts come from a `map` and pass their
  // label. `isFirstInRun` is set on each, so none is drawn as the continuation of the one above.
  const bubble = (content: ReactNode, key?: string) => (
    <Bubble key={key} message={message} isFirstInRun showArrow={false} className={styles.bubble}>
      {content}
    </Bubble>
  );

  // The number shown is the one the message is addressed to, `isMessageFor`, and isn't looked up
  // in the chat state.
  return (
    <article data-testid="marketingMessage" className={styles.welcome}>
      <Logo size={45} />
      {bubble(<h2 className={styles.title}>{translateText("WELCOME_TO_X", "Yarvo")}</h2>)}
      {bubble(
        <>
          <h3>{translateText("YOUR_GLOBAL_YARVO_NUMBER")}:</h3>
          <div className={styles.number}>
            <YarvoNumberFormator number={message.isMessageFor} />
            <Icon name="Copy-01" size={22} />
          </div>
          <p>{translateText("NINE_DIGIT_QUON_WHICH_ALLOWS_YOU")}</p>
        </>,
      )}
      {bubble(
        <>
          <h3>{translateText("TWO_STEPS_TO_COMMUNICICATE_PRIVATELY")}</h3>
          <button type="button" className={styles.step} onClick={() => showAddFriendOptions()}>
            <Step icon="addContact" label="STEP_ONE" text="ADD_CONTACT_STEP_NUMBER_ONE" />
          </button>
          <div className={styles.step}>
            <Step icon="Message" label="STEP_TWO" text="ADD_CONTACT_STEP_NUMBER_TWO" />
          </div>
          <p>{translateText("END_TO_END_CONVERSATION_ENSURES")}</p>
        </>,
      )}
      {bubble(
        <button type="button" className={styles.shortcut} onClick={() => showAddFriendOptions()}>
          <Icon name="Plus-01" />
          <b>{translateText("INVITE_FRIENDS_NOW")}</b>
        </button>,
      )}
      <AddContactsGradientButtons />
      {SHORTCUTS.map(({ icon, label, open }) =>
        bubble(
          <button type="button" className={styles.shortcut} onClick={() => open()}>
            <Icon name={icon} duotone />
            <b>{translateText(label)}</b>
            <Icon name="caret-right" size={14} />
          </button>,
          label,
        ),
      )}
    </article>
  );
}
