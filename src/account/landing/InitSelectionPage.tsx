/*
 * Decides what someone without an open session meets: either a given account is signed in at once,
 * or the landing page offers to create an account or log in. The route's parameters make that
 * choice. The page also takes the splash away, unless an early PIN pad is still needed by the
 * quick sign-in.
 */
import { useEffect } from "react";
import { useStore } from "@/core/createStore";
import { currentEarlyPad } from "@/core/earlyPad";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import type { RememberedAccountRecord } from "@/db/accounts/rememberedRow";
import { isInvited } from "@/services/links/invited";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { Screen } from "@/ui/kit/frame/Screen";
import { Logo, Wordmark } from "@/ui/kit/marks/Brand";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { shellPorts } from "@/ui/shell/ports";
import { LoadedView } from "@/ui/shell/views/LoadedView";
import { lazyView } from "@/ui/shell/views/lazyView";
import { begin } from "../login/begin";
import type { AccountToOpen } from "../switch/openAccount";
import styles from "./landing.module.css";

interface LandingParams {
  /** Signs `user` in, in place of showing the page. */
  isFromSettings?: boolean;
  /**
   * Has an effect only together with `isFromSettings`; alone it leaves the landing page in place.
   */
  user?: AccountToOpen;
  /** Leads to the account's PIN page, never past it with a stored password. */
  rememberAccount?: boolean;
  /**
   * Offered on the landing page above the other choices. Without it that block is left out.
   */
  lastLoggedInUser?: RememberedAccountRecord;
}

declare module "@/core/navigation" {
  interface RouteParams {
    /**
     * The page may be opened with no parameters at all, which gives the plain landing page.
     */
    initSelectionPage: LandingParams | undefined;
  }
}

/**
 * Both views are loaded when first shown, so the landing page doesn't wait for code it may not
 * need.
 */
const quickLogin = lazyView(() => import("./QuickLoginView"), "QuickLoginView");
const lastAccount = lazyView(() => import("./LastAccountComponent"), "LastAccountComponent");

function Landing({ lastUser }: { lastUser?: RememberedAccountRecord }) {
  // Subscribed, so the notice appears when an invitation arrives while the page is open. Its
  // status paragraph stays mounted and empty until then, because screen readers announce a change
  // inside a live region more reliably than a new one.
  const hasInvitation = useStore(isInvited);
  return (
    <Screen background="start" className={styles.page} data-testid="initSelection_SafeAreaView_2">
      <div className={styles.top} data-testid="initSelection_View_5">
        {globalState.isSwitchingAccount && (
          <IconButton
            name="Back-01"
            size={26}
            label={translateText("BACK")}
            className={styles.back}
            onClick={() => navigationEmit({ type: "goback" })}
          />
        )}
        <div className={styles.brand} data-testid="initSelection_View_6">
          <h1 className={styles.marks} data-testid="initSelction_Image_1">
            <Logo size={76} />
            <Wordmark />
          </h1>
          <p data-testid="initSelction_Text_4">
            {translateText("END_TO_END_ENCRYPTED_TEXTS_CALLS")}
          </p>
        </div>
      </div>
      <p role="status" className={classNames(hasInvitation && styles.invited)}>
        {hasInvitation && translateText("INVITATION_WAITS_FOR_ACCOUNT")}
      </p>
      {lastUser && <LoadedView view={lastAccount} props={{ lastUser }} />}
      <div className={styles.choices} data-testid="initSelection_View_8">
        <p>{translateText("CREATE_ACCOUNT_WITHOUT_PHONE")}</p>
        <AppButton onClick={() => begin(Screens.registerNumberScreen)}>
          {translateText("CREATE_NEW_ACCOUNT")}
        </AppButton>
        <p>{translateText("ALREADY_A_MEMBER_LOGIN")}</p>
        <AppButton variant="soft" onClick={() => begin(Screens.loginNumberScreen)}>
          {translateText("LOGIN")}
        </AppButton>
      </div>
    </Screen>
  );
}

export function InitSelectionPage({ params = {} }: ScreenProps<"initSelectionPage">) {
  const { isFromSettings, user, rememberAccount, lastLoggedInUser } = params;
  // Needs both: `isFromSettings` without a `user`, or a `user` without the flag, leads to the
  // landing page.
  const isQuickLogin = isFromSettings && user !== undefined;
  // Runs after the first render, so there is something under the splash when it goes. The landing
  // page hides it in every case; the quick sign-in does so only when no early pad is up.
  useEffect(() => {
    // Under the pad that a new page has begun with: whatever the sign-in leads to takes that away, and its PIN's page the
    // digits over.
    if (!isQuickLogin || !currentEarlyPad()) shellPorts.hideSplash();
  }, [isQuickLogin]);
  // Testing this constant also tells TypeScript that `user` is defined, which holds as long as
  // both stay `const`.
  if (isQuickLogin) return <LoadedView view={quickLogin} props={{ user, rememberAccount }} />;
  return <Landing lastUser={lastLoggedInUser} />;
}
