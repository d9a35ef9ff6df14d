/*
 * Serves two errands with the same pair of pages: proving an account by its recovery email, and
 * giving the signed-in account such an email. An address is typed, a code is mailed there, and the
 * code is then judged; `isForVerification` picks the server call at both steps. `CodeByEmail`
 * holds the state of both pages and shows the address page until `mailCode` has resolved with
 * true. Only the proof ends in a call of `params.callback`.
 */
import { useState } from "react";
import { apiService } from "@/api";
import { failureText, refusalText } from "@/api/refusalText";
import { alertFailure } from "@/api/tellFailure";
import { plainAlerts } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { emailIn, isEmailAddress } from "@/services/checks/emails";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import styles from "../../login/login.module.css";
import { useFocusedField } from "../../login/pages/AccountPages";
import { EntryPage } from "../../login/pages/EntryPage";
import { BehindPin } from "../../ownerHere/BehindPin";
import { CommonTextInput } from "../../widgets/CommonTextInput";
import { QuestionPicture } from "../../widgets/QuestionPicture";
import { ResendCode } from "../../widgets/ResendCode";
import { TwoFactorTextInput } from "../../widgets/TwoFactorTextInput";
import { saveEmail } from "../setup/saveMeans";
import { proveByCode, type Verdict } from "./prove";
import { useProof } from "./useProof";

/**
 * A union told apart by `isForVerification`: `number` and `callback` can be reached only after a
 * test for true, so the code that sets an email can't use them by mistake.
 */
type EmailParams =
  /** Proves the account `number` by its recovery email; `callback` gets the token. */
  | { isForVerification: true; number: string; callback: (token: string) => void }
  /** Gives the signed-in account a recovery email. */
  | { isForVerification?: false };

declare module "@/core/navigation" {
  interface RouteParams {
    email: EmailParams;
  }
}

/**
 * Limits the text as typed, before `emailIn` has worked on it.
 */
const LONGEST_EMAIL = 50;
/**
 * Used twice and has to agree: it enables the button and sets off the check by itself in
 * `takeCode`.
 */
const CODE_LENGTH = 6;

/**
 * The proof names the account, since nobody need be signed in; the other request carries the
 * address alone.
 */
const requestCode = (params: EmailParams, email: string) =>
  params.isForVerification
    ? apiService.requestRecoveryCode({ userNumber: params.number, email })
    : apiService.sendRecoveryEmailCode({ Email: email });

/** Resolves with whether a code is on its way. Tells the person if it isn't. */
async function mailCode(params: EmailParams, email: string): Promise<boolean> {
  try {
    const reply = await requestCode(params, email);
    if (reply.status === "ok") return true;
    plainAlerts.show(refusalText(reply.data));
  } catch (error) {
    // Failures end here and become false, so that callers can await the result without a catch of
    // their own.
    alertFailure("Mailing a code", error);
  }
  return false;
}

async function checkCode(
  params: EmailParams,
  email: string,
  code: string,
): Promise<Verdict<string>> {
  // The proof is judged by account and code; the address isn't sent again.
  if (params.isForVerification) return proveByCode(params.number, code);
  try {
    await saveEmail(email, code);
    // Saving the email wins no token. The value only fills the type, as the handler in
    // `CodeByEmail` passes it on for a proof alone.
    return { kind: "proven", won: "" };
  } catch (error) {
    logFailure("Confirming the recovery email", error);
    // Turned into a verdict rather than thrown, so `submit` gets the same kind of answer on both
    // errands.
    return { kind: "failed", text: failureText(error) };
  }
}

/**
 * The page keeps nothing itself: `email` is the raw text, owned by `CodeByEmail`, and survives a
 * failed mailing.
 */
interface AddressPageProps {
  isForVerification: boolean;
  email: string;
  onChange: (email: string) => void;
  isBusy: boolean;
  onDone: () => void;
}

function AddressPage({ isForVerification, email, onChange, isBusy, onDone }: AddressPageProps) {
  return (
    <EntryPage isComplete={email.trim() !== ""} isBusy={isBusy} button="DONE" onContinue={onDone}>
      <QuestionPicture icon="Email-01" />
      <h1>{translateText(isForVerification ? "RECOVERY_THROUGH_EMAIL" : "RECOVERY_EMAIL")}</h1>
      <p className={styles.explanation}>
        {translateText(isForVerification ? "WE_WILL_SEND_YOU_A_CODE" : "PLEASE_ENTER_EMAIL")}
      </p>
      <div ref={useFocusedField()} className={styles.entry}>
        <CommonTextInput
          placeHolder="ENTER_EMAIL"
          inputMode="email"
          autoCapitalize="none"
          autoComplete="email"
          value={email}
          maxLength={LONGEST_EMAIL}
          editable={!isBusy}
          callback={onChange}
        />
      </div>
    </EntryPage>
  );
}

/** Proves that a mailbox is one's own, by a code that is sent there. */
function CodeByEmail({ params }: ScreenProps<"email">) {
  const { isBusy, submit, leave } = useProof<string>((token) => {
    if (params.isForVerification) params.callback(token);
  });
  const [typed, setTyped] = useState("");
  // The field shows `typed`, while requests and texts use this derived address. Mailing and
  // checking thus name the same one.
  const email = emailIn(typed);
  // Covers the mailing of the first code; `isBusy` covers the judging of a code.
  const [isMailing, setMailing] = useState(false);
  const [isCodeMailed, setCodeMailed] = useState(false);
  const [code, setCode] = useState("");

  async function askForCode(): Promise<void> {
    if (!isEmailAddress(email)) return plainAlerts.show(translateText("ALERT2"));
    setMailing(true);
    // False keeps the address page open, so the person can correct the address and ask again.
    setCodeMailed(await mailCode(params, email));
    setMailing(false);
  }

  // Takes the text as an argument because `code` is still the old one in the render where the last
  // character arrives: with "12345" in state, `takeCode` gets "123456" and has to send that.
  const check = (text: string) => void submit(() => checkCode(params, email, text));

  function takeCode(text: string): void {
    setCode(text);
    if (text.length === CODE_LENGTH) check(text);
  }

  // Once a code is mailed, a failed resend doesn't bring back the address page: `ResendCode` gets
  // the result, and `isCodeMailed` isn't touched.
  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={leave} />
      {isCodeMailed ? (
        <EntryPage
          isComplete={code.length === CODE_LENGTH}
          isBusy={isBusy}
          button="DONE"
          onContinue={() => check(code)}
        >
          <QuestionPicture icon="Email-01" />
          <h1>{translateText("EMAIL_VERIFICATION")}</h1>
          <p className={styles.explanation}>
            {translateText("ENTER_VERIFICATION_CODE_TXT", email)} {translateText("CODE_EXPIRES")}
          </p>
          <div className={styles.entry}>
            <TwoFactorTextInput autoFocus placeHolder="ENTER_CODE" callback={takeCode} />
          </div>
          <ResendCode onResend={() => mailCode(params, email)} />
        </EntryPage>
      ) : (
        <AddressPage
          isForVerification={params.isForVerification === true}
          email={typed}
          onChange={setTyped}
          isBusy={isMailing}
          onDone={() => void askForCode()}
        />
      )}
    </Screen>
  );
}

export function Email({ params }: ScreenProps<"email">) {
  const page = <CodeByEmail params={params} />;
  // Changing the signed-in account's email asks for the PIN first. The proof can't, as it also
  // serves people who aren't signed in.
  return params.isForVerification ? page : <BehindPin>{page}</BehindPin>;
}
