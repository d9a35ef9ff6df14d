/*
 * Sets up two-step verification in two stages within one screen. The email state picks the stage:
 * while it is empty the address is asked for, and once a code has been mailed there the code page
 * takes over. An accepted code ends with a notice and leaves the screen.
 */
import { useState } from "react";
import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { emailIn } from "@/services/checks/emails";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useBusy } from "@/ui/kit/useBusy";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import styles from "../login/login.module.css";
import { EntryPage } from "../login/pages/EntryPage";
import { QuestionPicture } from "../widgets/QuestionPicture";
import { TwoFactorTextInput } from "../widgets/TwoFactorTextInput";
import { CodePage } from "./CodePage";
import { confirmSetUp, mailSetUpCode } from "./codes";

/**
 * Anchored at both ends, so the whole text must be an address. The domain has to end in a dot and
 * at least two ASCII letters: ".org" passes, ".c" doesn't.
 */
const EMAIL = /^[\w.%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}$/;

interface AddressPageProps {
  /** Gets the address that a code has gone to. */
  onMailed: (email: string) => void;
}

function AddressPage({ onMailed }: AddressPageProps) {
  const [typed, setTyped] = useState("");
  const [isBusy, whileBusy] = useBusy();

  async function askForCode(): Promise<void> {
    // From here on only the result of emailIn counts: it is tested, mailed to and handed on, never
    // the raw input.
    const email = emailIn(typed);
    if (!EMAIL.test(email)) return alertService.show(translateText("ALERT33"));
    const answer = await whileBusy(() => mailSetUpCode(email));
    // Moves on only once the code has been mailed; otherwise the typed address stays for another
    // try.
    if (answer.kind === "ok") onMailed(email);
    else alertService.show(answer.text);
  }

  return (
    <EntryPage
      isComplete={typed.trim() !== ""}
      isBusy={isBusy}
      button="NEXT"
      onContinue={() => void askForCode()}
    >
      <QuestionPicture icon="TwoStepVerification" />
      <h1>{translateText("TWO_STEP_VERIFICATION")}</h1>
      <p className={styles.explanation}>{translateText("VERIFICATION_TEXT")}</p>
      <div className={styles.entry}>
        <TwoFactorTextInput
          autoFocus
          placeHolder="ENTER_EMAIL"
          keyboardType="email-address"
          callback={setTyped}
        />
      </div>
      <p className={styles.explanation}>{translateText("WE_REQUIRE_NO_DATA")}</p>
    </EntryPage>
  );
}

/** Switches two-step verification on, by a code to the address that later ones will go to. */
export function SetUp() {
  const leave = useLeave();
  const [email, setEmail] = useState("");

  // Goes back one stage at a time, for the header and the back handler alike. From the code it
  // returns to the address page, which mounts anew with nothing typed; from there it leaves the
  // screen.
  function goBack(): true {
    if (email) setEmail("");
    else leave?.();
    return true;
  }
  useBackHandler(goBack);

  function finish(): void {
    alertService.show(translateText("ENABLED_TWO_FACTOR_VERIFICATION"));
    leave?.();
  }

  return (
    <Screen>
      <SettingHeaderComponent hideBorder showText onBack={goBack} />
      {email ? (
        <CodePage
          destination={email}
          check={(code) => confirmSetUp(email, code)}
          onAccepted={finish}
          mail={() => mailSetUpCode(email)}
        />
      ) : (
        <AddressPage onMailed={setEmail} />
      )}
    </Screen>
  );
}
