/*
 * Leads a new account to its first contact and greets it once there is one. The store's contact
 * list decides between the two cards, and the number card stands on both. Steps towards a contact
 * go through `startAdding`, which leaves a mark in the global state before the step begins. The
 * welcome stays until its button calls `onDone`, which the parent provides.
 */
import { useState } from "react";
import { currentUserNumber } from "@/core/account";
import { showMessage } from "@/core/alerts";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { attempt } from "@/ui/kit/attempt";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { Logo } from "@/ui/kit/marks/Brand";
import { formatNumber } from "@/wire/numbers";
import { showAddFriendOptions } from "../actions/entries";
import { homeDeeds } from "../homeDeeds";
import styles from "./onboarding.module.css";

/**
 * `as const` keeps each text and icon a literal type, so a misspelt key fails the type check. The
 * text also serves as the React key and must be unique here.
 */
const WAYS_TO_ADD = [
  {
    text: "INVITE_BY_LINK",
    icon: "OnBoardingLink",
    // The one way that goes through `homeDeeds`; the other two only navigate.
    start: () => homeDeeds.ask((deeds) => deeds.createShareUrl()),
  },
  {
    text: "SCAN_QR",
    icon: "OnBoardingScans",
    start: () =>
      navigationEmit({
        type: "navigate",
        routeName: Screens.QrCode,
        params: { isFromHomeScreen: true },
      }),
  },
  {
    text: "ENTER_YARVO_NUMBER",
    icon: "Keypad",
    start: () =>
      navigationEmit({ type: "navigate", routeName: Screens.searchByYarvoNumber, params: {} }),
  },
] as const;

/**
 * Lines of the welcome card, in the order they are drawn. Each is its own React key, so none may
 * appear twice.
 */
const PROMISES = [
  "ENCRYPTED_MESSAGING",
  "TEXT_AUDIO_VIDEO_CALLING",
  "GLOBAL_CONNECTION_WITHOUT_CODES",
] as const;

/** The contacts tab keeps the card after such a step, to show the welcome on it. */
function startAdding(start: () => unknown): void {
  // Set before the step starts, so that whatever the step opens already finds it. It is set on the
  // click, whether or not a contact comes of it, and nothing here takes it back.
  globalState.contactAddedViaOnboarding = true;
  start();
}

function NumberCard() {
  // The formatted number is both shown and copied, so what is pasted looks like what was on the
  // card.
  const quon = formatNumber(currentUserNumber());

  async function copy(): Promise<void> {
    // The message waits for the clipboard. If writing fails, the error goes to `attempt` and
    // nobody is told that the number was copied.
    await device.links.setClipboard(quon);
    showMessage(translateText("YARVO_NUMBER_COPIED"), "success", { placement: "top" });
  }

  return (
    <div className={styles.numberCard}>
      <span className="quon" data-testid="onboardingNumber">
        {quon}
      </span>
      <IconButton
        name="Copy-01"
        label={translateText("COPY_QUON")}
        onClick={() => attempt("Copying the Quon", copy)}
      />
    </div>
  );
}

/**
 * Both the main button and the smaller ways below it go through `startAdding`; a new way added
 * here must do so too, or the mark is missing. Copying the number doesn't set it.
 */
function FirstSteps() {
  return (
    <>
      <h2>{translateText("ACTIVATE_YOUR_PRIVATE_QUON")}</h2>
      <NumberCard />
      <p>
        {translateText("YOUR_SECURE_GLOBAL_COMM_ID")}
        <small>{translateText("NO_PHONE_NO_COUNTRY_CODE")}</small>
      </p>
      <p className={styles.progress}>
        <span>{translateText("CONNECTION_STATUS")}</span>
        <span>{translateText("CONTACT_ADDED_STATUS")}</span>
      </p>
      <div className={styles.main}>
        <AppButton iconName="plus" onClick={() => startAdding(showAddFriendOptions)}>
          {translateText("ADD_FIRST_CONTACT")}
        </AppButton>
        <small>{translateText("SECURE_MESSAGING_CALLS_INSTANTLY")}</small>
      </div>
      <div className={styles.ways}>
        {WAYS_TO_ADD.map(({ text, icon, start }) => (
          <button key={text} type="button" onClick={() => startAdding(start)}>
            <Icon name={icon} className={styles.disc} />
            {translateText(text)}
          </button>
        ))}
      </div>
      <small>{translateText("WORKS_LIKE_PHONE_PRIVATE_BY_DESIGN")}</small>
    </>
  );
}

/**
 * It never closes by itself: `onDone` is the only thing it calls, and the parent has to take the
 * card away.
 */
function Welcome({ onDone }: { onDone: () => void }) {
  return (
    <>
      <h2>
        {translateText("WELCOME_TO_YARVO")}
        <small className={styles.subline}>{translateText("YOUR_QUON_IS_ACTIVE")}</small>
      </h2>
      <NumberCard />
      <p>{translateText("START_CHATTING_SECURELY")}</p>
      <div className={styles.main}>
        <AppButton onClick={onDone}>{translateText("DONE")}</AppButton>
      </div>
      <ul className={styles.promises}>
        {PROMISES.map((text) => (
          <li key={text}>
            <Icon name="checkmark-circle" size={20} />
            {translateText(text)}
          </li>
        ))}
      </ul>
      <small>{translateText("EVERYTHING_END_TO_END_ENCRYPTED")}</small>
    </>
  );
}

/** A new account's number and the way to a first contact; with one, the welcome. */
export function OnBoardingComponent(props: { hideHeader?: boolean; onDone: () => void }) {
  const hasContact = useAppSelector((state) => state.contactsList.length > 0);
  // Remembers that there was a contact once. If the list goes from one contact back to none, the
  // welcome stays and doesn't jump back to the first steps.
  const [hadContact, setHadContact] = useState(false);
  // Setting state while rendering makes React render again at once, before the first steps could
  // be seen by someone who has a contact. The check of `hadContact` is what ends it; without it
  // the component would render in a loop.
  if (hasContact && !hadContact) setHadContact(true);

  return (
    <>
      {!props.hideHeader && (
        <SettingHeaderComponent
          title={translateText("CONTACTS")}
          onBack={() => navigationEmit({ type: "goback" })}
        />
      )}
      <ScrollArea data-testid="onboarding" className={styles.onboarding}>
        <Logo size={48} className={styles.logo} />
        {hadContact ? <Welcome onDone={props.onDone} /> : <FirstSteps />}
      </ScrollArea>
    </>
  );
}
