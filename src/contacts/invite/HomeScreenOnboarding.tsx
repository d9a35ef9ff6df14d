/*
 * Walks a newcomer through getting a first contact, as a row of pages built from a constant table.
 * The component's own state is just the index of the current page; the pager and the dots both
 * read it and both set it, so they stay in step whichever one is used. The pages are not only
 * text: some hold buttons that open the add options or share an invite link straight away.
 */
import { type ReactNode, useState } from "react";
import { globalState } from "@/core/globalState";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { createShareUrl } from "@/services/links/sharing";
import { showAddFriendOptions } from "@/ui/home/actions/entries";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { PageDots, Pager } from "@/ui/kit/frame/Pager";
import { Screen } from "@/ui/kit/frame/Screen";
import { Icon } from "@/ui/kit/icons/Icon";
import { Logo } from "@/ui/kit/marks/Brand";
import { Scene } from "@/ui/kit/marks/Scene";
import type { SceneName } from "@/ui/kit/marks/scenes";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { AddContactsGradientButtons } from "../add/AddContactsGradientButtons";
import styles from "./onboarding.module.css";

/**
 * Merges this route into the shared table of route params, so the name and its params are type
 * checked. `undefined` is part of the type because the screen may be opened with no params, hence
 * the `params?.` in the component.
 */
declare module "@/core/navigation" {
  interface RouteParams {
    HomeScreenOnboarding: { showBackButton?: boolean } | undefined;
  }
}

/**
 * Each key also serves as the React key of its list item, so a key may stand here only once. `as
 * const` keeps the entries literal types instead of plain strings.
 */
const GAINS = ["NOW_YOU_CAN", "NO_NEED_FOR", "CALL_AND_TEXT", "SECURE_WITH_END"] as const;

/**
 * The order here is the order of the pages, and the length sets the number of dots. `image`
 * doubles as the React key of the section, so two pages can't share a scene. `content` is a
 * function so that the texts are looked up at each render; ready-made elements would keep the
 * wording from the moment the module loaded.
 */
const PAGES: readonly { image: SceneName; content: () => ReactNode; isLong?: boolean }[] = [
  {
    image: "family",
    content: () => (
      <>
        <h1>{translateText("COMMUNICATE_SECURELY_WITH_FAMILY")}</h1>
        <span role="img" aria-label={translateText("SWIPE_TO_GO_ON")} className={styles.swipe}>
          <Icon name="caret-right" />
          <Icon name="caret-right" />
          <Icon name="caret-right" />
        </span>
      </>
    ),
  },
  {
    image: "invitation",
    // The arrow around `createShareUrl` keeps the click event from arriving as its argument.
    content: () => (
      <>
        <h1 className={styles.step}>{translateText("STEP_ONE")}</h1>
        <AppButton compact variant="soft" iconName="plus" onClick={showAddFriendOptions}>
          {translateText("INVITE_FRIENDS")}
        </AppButton>
        <p>{translateText("TO_INVITE")}</p>
        <AppButton iconName="Link" onClick={() => createShareUrl()}>
          {translateText("SEND_INVITE_LINK")}
        </AppButton>
      </>
    ),
  },
  {
    image: "accepted",
    content: () => (
      <>
        <h1 className={styles.step}>{translateText("STEP_TWO")}</h1>
        <p>{translateText("AFTER_ACCEPT")}</p>
      </>
    ),
  },
  {
    image: "encrypted",
    isLong: true,
    content: () => (
      <>
        <ul>
          {GAINS.map((text) => (
            <li key={text}>
              <Icon name="checkmark-circle" size={20} />
              {translateText(text)}
            </li>
          ))}
        </ul>
        <p>{translateText("INVITE_FRIENDS_NOW")}:</p>
        <AddContactsGradientButtons disableFullScreen />
      </>
    ),
  },
];

/** How to begin with contacts, with the controls that do it at once. */
export function HomeScreenOnboarding({ params }: ScreenProps<"HomeScreenOnboarding">) {
  const [page, setPage] = useState(0);
  // The close button appears while accounts are being switched or when the opener asks for it with
  // `showBackButton`; otherwise the header holds the logo alone.
  return (
    <Screen>
      <header className={styles.top}>
        {(globalState.isSwitchingAccount || params?.showBackButton) && (
          <IconButton
            name="Cross-01"
            label={translateText("CLOSE")}
            onClick={() => navigationEmit({ type: "goback" })}
          />
        )}
        <Logo size={40} className={styles.logo} />
      </header>
      <Pager page={page} onPageChange={setPage} className={styles.pages}>
        {PAGES.map(({ image, content, isLong }) => (
          <section key={image} className={classNames(styles.guide, isLong && styles.long)}>
            <Scene name={image} />
            {content()}
          </section>
        ))}
      </Pager>
      <PageDots count={PAGES.length} page={page} onPageChange={setPage} className={styles.dots} />
    </Screen>
  );
}
