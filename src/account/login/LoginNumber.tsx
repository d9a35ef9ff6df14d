/*
 * Finds the account behind a typed number or login ID, or behind one that the caller gives, and
 * hands it to `Credentials`. Two states choose what is drawn: `isOpeningGiven` shows a waiting
 * view, a set `account` the PIN page, and neither of them the page for typing. `openGiven` and
 * `loginSelector` both lead to `setAccount`, and clearing `account` goes back to typing. Where
 * leaving ends depends on the switch flags in `globalState` and on whether somebody is signed in.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import type { GuessedSecret } from "@/db/accounts/lockouts";
import type { RememberedAccountRecord } from "@/db/accounts/rememberedRow";
import { hideYarvoSplash } from "@/services/device/surface";
import { addScreenLogToServer } from "@/services/server/activity";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { useBusy } from "@/ui/kit/useBusy";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { endAccountSwitch } from "../switch/endAccountSwitch";
import { returnToSignedInAccount, switchBackToPreviousAccount } from "../switch/switchBack";
import { askToRetry } from "./askToRetry";
import { Credentials } from "./Credentials";
import { type FoundAccount, loginWithLoginID, onLogin } from "./flow/accountCheck";
import { LoginHeader } from "./LoginHeader";
import styles from "./login.module.css";
import { BusinessWelcome, LoginIdPage, NumberPage } from "./pages/AccountPages";
import { returnToStartPage } from "./startPage";
import { WaitingView } from "./WaitingView";

interface LoginParams {
  /** Filled in when the page opens. */
  userNumber?: string;
  /** Welcomes the business account of `userNumber`, in place of asking for one. */
  isBusiness?: boolean;
  /** Goes straight to the PIN of the account in `userInfo`. */
  deviceChange?: boolean;
  userInfo?: { userNumber: string; userName?: string };
  /** With `rememberAccount`, lends the PIN page its picture. */
  userDetailsData?: RememberedAccountRecord;
  rememberAccount?: boolean;
  /** With `deviceChange`, leads on to a new one. */
  forgotten?: GuessedSecret | undefined;
  sharingMediaFromVemmo?: boolean;
}

declare module "@/core/navigation" {
  interface RouteParams {
    loginNumberScreen: LoginParams | undefined;
  }
}

const isLeavingAnAccount = () => globalState.isSwitchingAccount && globalState.isSwitchingFrom;

export function LoginNumber({ params = {} }: ScreenProps<"loginNumberScreen">) {
  // `userInfo` counts only together with `deviceChange`. Otherwise the person enters the account
  // here.
  const given = params.deviceChange ? params.userInfo : undefined;
  // True from the first render for a given account, so that the page for typing doesn't show
  // before the check has ended.
  const [isOpeningGiven, setOpeningGiven] = useState(given !== undefined);
  const [isLoginWithLoginId, setLoginWithLoginId] = useState(false);
  const [typed, setTyped] = useState(params.userNumber ?? "");
  const [isBusy, whileBusy] = useBusy();
  const [account, setAccount] = useState<FoundAccount>();
  const [forgotten, setForgotten] = useState(params.forgotten);
  const leave = useLeave();
  const isStillHere = useStillHere();

  // The order decides: an unfinished switch goes back to the previous account first of all. Then,
  // with nobody signed in, the start page follows. Otherwise the page just closes, or returns to
  // the signed-in account if there is no `leave`.
  function leaveScreen(): true {
    if (isLeavingAnAccount()) inBackground("Going back", switchBackToPreviousAccount());
    else if (!currentUserNumber()) {
      endAccountSwitch();
      void returnToStartPage();
    } else if (leave) leave();
    else returnToSignedInAccount();
    return true;
  }
  // Yields false while an account is open, as `Credentials` has a back handler of its own.
  useBackHandler(() => !account && leaveScreen());

  /** The PIN can't be typed before its length is known: a wrong guess at it would be counted. */
  async function openGiven(userNumber: string): Promise<void> {
    const check = await onLogin(userNumber);
    // The page may have been left during the check, and a late answer must then neither open an
    // account nor ask anything.
    if (!isStillHere()) return;
    if (check.kind === "failed") {
      // A retry runs the whole check again under the same waiting view, and declining leaves the
      // page. Results other than "failed" go on below and end the waiting.
      return (await askToRetry(check.text)) ? openGiven(userNumber) : void leaveScreen();
    }
    if (check.kind === "found") setAccount(check.account);
    else plainAlerts.show(check.text);
    setOpeningGiven(false);
  }

  const open = useEffectEvent(() => {
    hideYarvoSplash();
    void addScreenLogToServer("LOGIN_SCREEN");
    if (given) void openGiven(given.userNumber);
  });
  useEffect(() => open(), []);

  async function loginSelector(): Promise<void> {
    const find = isLoginWithLoginId ? loginWithLoginID : onLogin;
    const check = await whileBusy(() => find(typed));
    // A failed check isn't offered again here: the text stays in the field, and the person can
    // simply continue once more.
    if (check.kind !== "found") return plainAlerts.show(check.text);
    dismissKeyboard();
    // That was the given account's, and for once.
    setForgotten(undefined);
    setAccount(check.account);
  }

  function toggleLoginMethod(): void {
    setLoginWithLoginId(!isLoginWithLoginId);
    // Both methods share `typed`, and what was entered for one is no entry for the other.
    setTyped("");
  }

  if (isOpeningGiven) return <WaitingView />;
  if (account) {
    // The remembered record comes before `given`, but either serves as owner only if its number is
    // that of the found account. If 222222222 was given and somebody goes back and enters
    // 333333333, the owner is undefined, so the PIN page doesn't show the wrong person.
    const known = (params.rememberAccount && params.userDetailsData) || given;
    return (
      <Credentials
        account={account}
        owner={known?.userNumber === account.userNumber ? known : undefined}
        forgotten={forgotten}
        onBack={() => (isLeavingAnAccount() ? leaveScreen() : setAccount(undefined))}
        onLockedOut={() => setAccount(undefined)}
      />
    );
  }

  const next = { isBusy, onContinue: () => void loginSelector() };
  const FieldPage = isLoginWithLoginId ? LoginIdPage : NumberPage;
  const linking = (
    <TextButton
      className={styles.linking}
      onClick={() => navigationEmit({ type: "navigate", routeName: Screens.ScanDevice })}
    >
      {translateText("LINK_TO_YOUR_PHONE")}
    </TextButton>
  );
  return (
    <Screen>
      <LoginHeader
        onBack={leaveScreen}
        isLoginWithLoginId={isLoginWithLoginId}
        toggleLoginMethod={params.isBusiness ? undefined : toggleLoginMethod}
      />
      {params.isBusiness ? (
        <BusinessWelcome {...next} businessQuon={typed} />
      ) : (
        <FieldPage {...next} footer={linking} value={typed} onChange={setTyped} />
      )}
    </Screen>
  );
}
