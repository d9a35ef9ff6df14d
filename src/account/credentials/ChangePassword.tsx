/*
 * Shows the page on which the signed-in account gets a password of its own or replaces it, also as
 * the last, optional step of setting up a login ID. ChangePassword decides how the form is guarded
 * and what skipping means; PasswordForm holds the entries, checks them with entryProblem and hands
 * them to changePassword. Success leaves the page, or ends the set-up where there is one.
 */
import { useState } from "react";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useBusy } from "@/ui/kit/useBusy";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import styles from "../login/login.module.css";
import { useFocusedField } from "../login/pages/AccountPages";
import { EntryPage } from "../login/pages/EntryPage";
import { BehindPin } from "../ownerHere/BehindPin";
import { PasswordTextInput } from "../widgets/PasswordTextInput";
import { QuestionPicture } from "../widgets/QuestionPicture";
import { changePassword, entryProblem } from "./savePassword";

interface ChangePasswordParams {
  /**
   * Has an effect just where the present password is asked for, since without one there is nothing
   * to forget.
   */
  showForgotOption?: boolean;
  /** The last step of setting up a login ID, which may be skipped. */
  fromLoginIDScreen?: boolean;
  /** The set-up of the login ID was begun on the home screen, and ends there. */
  fromHome?: boolean;
}

declare module "@/core/navigation" {
  interface RouteParams {
    changePassword: ChangePasswordParams | undefined;
  }
}

/** Ends the set-up of a login ID, whose own screen lies below this one. */
export function endLoginIdSetUp(fromHome: boolean, screens: number): void {
  alertService.show(translateText("LOGINID_ADDED_SUCCESSFULLY"), { noTitle: true });
  if (fromHome) {
    emitLocalEvent(EListners.switchToMessagesTab);
    // `screens` counts what to take off the stack. ChangePassword passes 2: itself and the login
    // ID's screen below it.
    navigationEmit({ type: "pop", params: screens });
  } else navigationEmit({ type: "navigate", routeName: Screens.settings });
}

const openRecovery = () =>
  navigationEmit({
    type: "navigate",
    routeName: Screens.forgotPassword,
    params: {
      initialSwiperIndex: 2,
      defaultQuon: globalState.currentUser ?? "",
      fromSettingScreen: true,
    },
  });

/**
 * Reads the account anew at each call, so a component that needs a steady answer has to keep the
 * first one. While isConcealing() holds, the account passes for one without a password of its own.
 */
const ownsPassword = () => Boolean(corvelService.get().isPsdChange) && !isConcealing();

interface PasswordFormProps extends ChangePasswordParams {
  /** For a step that may be skipped. */
  skip?: () => void;
}

function PasswordForm({ showForgotOption, fromLoginIDScreen, skip }: PasswordFormProps) {
  const leave = useLeave();
  const isStillHere = useStillHere();
  // Not followed, so that the page doesn't change as soon as the password is added.
  const [hasPassword, setHasPassword] = useState(ownsPassword);
  const [entries, setEntries] = useState({ current: "", password: "", repeated: "" });
  const [isBusy, whileBusy] = useBusy();

  // Resolves after the message is shown, whether or not the password was changed. After a failure
  // the entries stay in the boxes, so they can be corrected and sent again.
  async function save(): Promise<void> {
    const problem = entryProblem(entries);
    if (problem) {
      // The server may have taken a password whose answer was lost.
      setHasPassword(ownsPassword());
      return alertService.show(translateText(problem));
    }
    // `entries.current` is still empty if the form didn't ask for the present password.
    const change = () => changePassword(entries.password, entries.current);
    const { isChanged, text } = await whileBusy(change);
    alertService.show(text);
    // A page that was skipped meanwhile has taken the screens below along already.
    if (!isChanged || !isStillHere()) return;
    // Within the set-up, finishing does the same as skipping: both end it. Elsewhere the page is
    // just left, if there is a way to leave.
    (skip ?? leave)?.();
  }

  // Makes the props that the three inputs share. They are read-only while a change is under way,
  // so what is on the page stays what was sent.
  const field = (name: keyof typeof entries) => ({
    value: entries[name],
    readOnly: isBusy,
    // Builds on the latest state, not on that of the last render: a password manager may fill two
    // boxes at once, and the second would otherwise wipe out the first.
    callback: (text: string) => setEntries((now) => ({ ...now, [name]: text })),
  });
  // Used as the heading just while the account has no password; otherwise it reads
  // CREATE_NEW_PASSWORD, in the set-up too.
  const title = fromLoginIDScreen ? "SETUP_PASS" : "ADD_NEW_PASSWORD";
  const explanation = fromLoginIDScreen ? "RECOVER_PASSWORD_TEXT11" : "PASSWORD_MUST_DIFFERENT";
  // The button counts the present password as missing only where its box is shown, or an account
  // without one could never go on.
  return (
    <Screen>
      <SettingHeaderComponent hideBorder showText onBack={skip ? undefined : leave}>
        {skip && <TextButton onClick={skip}>{translateText("SKIP")}</TextButton>}
      </SettingHeaderComponent>
      <EntryPage
        isComplete={Boolean(
          entries.password && entries.repeated && (entries.current || !hasPassword),
        )}
        isBusy={isBusy}
        button={fromLoginIDScreen ? "DONE" : "SAVE"}
        onContinue={() => void save()}
      >
        <QuestionPicture icon="ChangePassword" />
        <h1>{translateText(hasPassword ? "CREATE_NEW_PASSWORD" : title)}</h1>
        <p className={styles.explanation}>{translateText(explanation)}</p>
        <div ref={useFocusedField()} className={styles.entry}>
          {hasPassword && (
            <PasswordTextInput
              {...field("current")}
              placeHolder="CURRENT_PASSWORD"
              autoComplete="current-password"
            />
          )}
          <PasswordTextInput
            {...field("password")}
            showPasswordIcon
            placeHolder="NEW_PASSWORD"
            autoComplete="new-password"
          />
          <PasswordTextInput
            {...field("repeated")}
            showPasswordIcon
            placeHolder="CONFIRM_NEW_PASSWORD"
            autoComplete="new-password"
          />
        </div>
        {showForgotOption && hasPassword && (
          <TextButton className={styles.forgot} onClick={openRecovery}>
            {translateText("FORGOT_PASSWORD")}
          </TextButton>
        )}
      </EntryPage>
    </Screen>
  );
}

/** Gives the signed-in account a password of its own, or another one, for which the present one is asked. */
export function ChangePassword({ params = {} }: ScreenProps<"changePassword">) {
  const { fromLoginIDScreen = false, fromHome = false } = params;
  // Kept from the first render. Adding the password turns ownsPassword() true, and a fresh answer
  // would move the form out of BehindPin, which makes React mount it anew and lose its entries and
  // its busy state.
  const [hadPassword] = useState(ownsPassword);
  const skip = fromLoginIDScreen ? () => endLoginIdSetUp(fromHome, 2) : undefined;
  // In the set-up, going back means skipping the step, so it ends the set-up as well and doesn't
  // return to the login ID's screen. Elsewhere there is nothing to skip and the handler returns
  // false.
  useBackHandler(() => {
    skip?.();
    return fromLoginIDScreen;
  });
  const form = <PasswordForm {...params} skip={skip} />;
  const optional = skip && ({ name: "SETUP_PASS", skip } as const);
  // An account with a password is asked for it by the form itself. One without has nothing to be
  // asked there, so BehindPin is put around the form, and gets the way to skip if the step is
  // optional.
  return hadPassword ? form : <BehindPin optional={optional}>{form}</BehindPin>;
}
