/*
 * Takes a found account from its PIN, past a possible question about another device and a
 * password, to being signed in or locked out. Each entry goes through `run`, which sends one step
 * of the same `SignIn` and acts on its outcome. The answer about the device and a password that
 * was already typed start `run` again, so one PIN can lead through several rounds. The PIN's
 * length and the means of recovery start from `account` and change when a recovery reports a new
 * secret.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { plainAlerts } from "@/core/alerts";
import { pinLengthFrom } from "@/core/corvel";
import { askModal } from "@/core/modals";
import { typed } from "@/core/typed";
import type { GuessedSecret } from "@/db/accounts/lockouts";
import { withMainSpinner } from "@/services/device/spinner";
import { asOnRecord, type WrongAttemptInfo } from "@/services/security/lockouts";
import type { AvatarOwner } from "@/ui/kit/avatar/avatarRules";
import { Screen } from "@/ui/kit/frame/Screen";
import { useBusy } from "@/ui/kit/useBusy";
import { useBackHandler } from "@/ui/shell/navigation/place";
import { PinPanel, type PinPanelHandle } from "../lock/PinPanel";
import { PinScreen } from "../lock/PinScreen";
import { useWhenLeft } from "../lock/useWhenLeft";
import { sendTyped } from "./askToRetry";
import type { FoundAccount } from "./flow/accountCheck";
import type { OtherDevice } from "./flow/deviceMove";
import { type Outcome, SignIn } from "./flow/SignIn";
import { LoginHeader } from "./LoginHeader";
import { PasswordPage } from "./pages/PasswordPage";
import { PinPrompt } from "./pages/PinPrompt";
import { onForgotPassword, onForgotPinFromLogin } from "./recoveryLinks";

interface CredentialsProps {
  account: FoundAccount;
  /** Shown above the PIN where this device knows whose it is. */
  owner?: AvatarOwner;
  /** Leads on to a new one at once. */
  forgotten?: GuessedSecret | undefined;
  onBack: () => void;
  onLockedOut: () => void;
}

/** The PIN page of an account that the server knows, and the password page that may follow it. */
export function Credentials({ account, owner, forgotten, onBack, onLockedOut }: CredentialsProps) {
  // Made once and kept through both pages, since the password and the device answer go to the same
  // object that got the PIN.
  const [signIn] = useState(() => new SignIn(account.userNumber));
  const [page, setPage] = useState<"pin" | "password">("pin");
  const [pinLength, setPinLength] = useState(account.pinLength);
  const [recovery, setRecovery] = useState(account.recovery);
  const [password, setPassword] = useState("");
  const [warning, setWarning] = useState<WrongAttemptInfo>();
  const [isBusy, whileBusy] = useBusy();
  const panel = useRef<PinPanelHandle>(null);
  // A ref, so that `run` can read it after the device question, whichever render started that.
  // Empty means there is nothing to send again.
  const lastPassword = useRef("");

  const replacePin = () =>
    onForgotPinFromLogin(
      { ...account, recovery },
      {
        pinChangedCallback: (pin) => setPinLength(pinLengthFrom(pin.length)),
        passwordChangedCallback: () => setRecovery({ ...recovery, isPsdChange: true }),
      },
    );
  // Runs once when the page opens: "pin" leads to `replacePin`, another secret to the password's
  // recovery, and undefined to nothing.
  const replaceForgotten = useEffectEvent(() => {
    if (forgotten === "pin") replacePin();
    else if (forgotten) onForgotPassword(account, () => {});
  });
  useEffect(() => replaceForgotten(), []);

  async function confirmDeviceChange(other: OtherDevice): Promise<void> {
    const answer = await askModal("ConfirmDeviceLogoutModel", "callBack", {
      deviceName: other.deviceName,
      isLinked: other.isLinked === true,
      needsNewPin: other.needsNewPin === true,
      isAllStored: () => signIn.isAllStored(),
      needsWords: () => signIn.needsWords,
    });
    // A dismissed question sends nothing more. The digits go, and the PIN can be typed afresh.
    if (!answer || answer.action === "CLOSE") return panel.current?._clearPin();
    const move = { ...other, isDeleteData: answer.isDeleteData };
    await run(() => withMainSpinner(() => signIn.confirmDeviceChange(move)));
  }

  /** Each counts its own wrong entries. */
  function showPage(next: typeof page): void {
    setWarning(undefined);
    setPage(next);
  }

  // The outcomes that return leave the pad as it is, while a refusal goes on to the last line,
  // which empties it. On the password page no `PinPanel` is mounted, so that line does nothing and
  // the typed password stays.
  async function run(step: () => Promise<Outcome>): Promise<void> {
    setWarning(asOnRecord);
    const outcome = await sendTyped(() => whileBusy(step));
    switch (outcome.kind) {
      case "signedIn":
        return;
      case "deviceChange":
        return void confirmDeviceChange(outcome.other);
      case "passwordOwed":
        // It was typed already, and the sign-in has asked about another device since.
        if (lastPassword.current) return verifyPassword(lastPassword.current);
        return showPage("password");
      case "lockedOut":
        plainAlerts.show(outcome.text);
        return onLockedOut();
      case "refused":
        // The pad says by itself that the PIN is wrong.
        if (page === "password" || !outcome.warning) plainAlerts.show(outcome.text);
        setWarning(outcome.warning);
        break;
    }
    panel.current?._clearPin();
  }

  // Empties both copies, the field's and the one kept for sending again. If the second stayed, it
  // could still answer a later `passwordOwed`.
  function forgetPassword(): void {
    setPassword("");
    lastPassword.current = "";
  }
  useWhenLeft(forgetPassword);

  // Does nothing while a step runs, as its outcome is still to come. The password page goes back
  // to the PIN, the PIN page calls `onBack`, and both forget the password.
  function turnBack(): true {
    if (isBusy) return true;
    if (page === "pin") onBack();
    showPage("pin");
    forgetPassword();
    return true;
  }
  useBackHandler(turnBack);

  function verifyPassword(text: string): void {
    // Kept before the step starts, because `run` looks for it there if the password is owed once
    // more.
    lastPassword.current = text;
    void run(() => signIn.onPasswordVerify(typed(text)));
  }

  if (page === "password") {
    return (
      <Screen>
        <LoginHeader onBack={turnBack} />
        <PasswordPage
          value={password}
          warning={warning}
          isBusy={isBusy}
          onChange={setPassword}
          onContinue={() => verifyPassword(password)}
          onForgot={() =>
            onForgotPassword(account, (newPassword) => {
              if (!newPassword) return;
              setPassword(newPassword);
              // Handed over directly, since `password` in this render still holds the old text.
              verifyPassword(newPassword);
            })
          }
        />
      </Screen>
    );
  }
  return (
    <PinScreen>
      <LoginHeader isFloating onBack={turnBack} />
      <PinPanel
        ref={panel}
        hideDontAsk
        pinLength={pinLength}
        wrongAttempt={warning}
        pinCallback={(pin) => run(() => withMainSpinner(() => signIn.onLoginPin(pin)))}
        forceForgotPinCallback={replacePin}
      >
        <PinPrompt user={owner} pinLength={pinLength} />
      </PinPanel>
    </PinScreen>
  );
}
