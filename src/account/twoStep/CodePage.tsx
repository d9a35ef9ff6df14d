/*
 * Asks for a mailed code and has it checked through functions that the caller supplies, so one
 * page serves both setting up and signing in. Typing the last character and pressing the button
 * lead to the same submission, and a failed answer is shown as an alert. Asking for another code
 * goes through the caller's mail function.
 */
import { useRef, useState } from "react";
import { plainAlerts } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { useBusy } from "@/ui/kit/useBusy";
import styles from "../login/login.module.css";
import { EntryPage } from "../login/pages/EntryPage";
import { QuestionPicture } from "../widgets/QuestionPicture";
import { ResendCode } from "../widgets/ResendCode";
import { TwoFactorTextInput } from "../widgets/TwoFactorTextInput";
import type { Answer } from "./codes";

const CODE_LENGTH = 6;

interface CodePageProps {
  isByPhone?: boolean;
  /** Where the code went; left out where nobody may learn it. */
  destination?: string;
  /**
   * Failures are to come back as an answer, since submit lowers its flag only once this has
   * resolved.
   */
  check: (code: string) => Promise<Answer>;
  onAccepted?: () => void;
  mail: () => Promise<Answer>;
}

/** Takes the code that was mailed. Its last character has it checked. */
export function CodePage({ isByPhone, destination, check, onAccepted, mail }: CodePageProps) {
  const [code, setCode] = useState("");
  const [isBusy, whileBusy] = useBusy();
  // A code serves once: checked twice at the same time, it would be refused after it was accepted.
  const isChecking = useRef(false);

  async function submit(text: string): Promise<void> {
    // A ref changes at once, whereas the busy state would still hold its old value in a call made
    // before the next render.
    if (isChecking.current) return;
    isChecking.current = true;
    const answer = await whileBusy(() => check(text));
    isChecking.current = false;
    if (answer.kind === "ok") return onAccepted?.();
    plainAlerts.show(answer.text);
    // Only a refusal drops the code, which makes the entry incomplete again. After another failure
    // it stays, and the button can send the same code once more.
    if (answer.kind === "refused") setCode("");
  }

  function takeCode(text: string): void {
    setCode(text);
    // Passes the text itself, because the code state still holds the previous value until the next
    // render.
    if (text.length === CODE_LENGTH) void submit(text);
  }

  async function resend(): Promise<boolean> {
    const answer = await mail();
    if (answer.kind !== "ok") plainAlerts.show(answer.text);
    return answer.kind === "ok";
  }

  return (
    <EntryPage
      isComplete={code.length === CODE_LENGTH}
      isBusy={isBusy}
      button="NEXT"
      onContinue={() => void submit(code)}
    >
      <QuestionPicture icon="TwoStepVerification" />
      <h1>{translateText(isByPhone ? "CODE_SENT_PHONE_TEXT" : "ENTER_VERIFICATION_CODE")}</h1>
      <p className={styles.explanation}>
        {destination
          ? translateText("CODE_SENT_EMAIL_TEXT", destination)
          : translateText("CODE_SENT_TO_YOU")}
      </p>
      <div className={styles.entry}>
        <TwoFactorTextInput
          autoFocus
          placeHolder="ENTER_CODE"
          maxLength={CODE_LENGTH}
          callback={takeCode}
        />
      </div>
      <ResendCode onResend={resend} />
    </EntryPage>
  );
}
