import { inBackground } from "@/core/debugLog";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { forgetGuesses } from "@/services/security/guesses";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { passwordDigest } from "@/wire/digest";
import { maskedNumber } from "@/wire/numbers";
import type { Recovery } from "../../changePin/savePin";
import { recoverByEmail } from "../../lock/waysOut";
import styles from "../../login/login.module.css";
import { onForgotPassword } from "../../login/recoveryLinks";
import { QuestionPicture } from "../../widgets/QuestionPicture";
import { EmailRow, PasswordRow, PhraseRow, QuestionsRow } from "../OptionRows";
import { inModals, onScreens, type ProofPages } from "../proofs/open";
import type { Proof } from "../proofs/prove";
import recoveryStyles from "../recovery.module.css";

/** The account, and how it can be proven. */
interface Means {
  yarvoNumber: string;
  isRecoveryEmail: boolean;
  isRecoveryQuestion: boolean;
  isPassword: boolean;
  isRecoveryPhrase: boolean;
  phraseHint: string;
}

interface ForgotPinParams extends Means {
  pinChangedCallback: (newPin: string) => void;
  /** From now on the account has a password of its own, whether or not a new PIN follows. */
  passwordChangedCallback: () => void;
}

declare module "@/core/navigation" {
  interface RouteParams {
    forgotPin: ForgotPinParams;
  }
}

declare module "@/core/modals" {
  interface ModalProps {
    /** For the signed-in account. `callback` gets the new PIN, or nothing when the person leaves. */
    ForgotPinModal: Means & { callback(newPin?: Typed): void };
  }
}

type RecoveryMeta = Recovery["recoveryMeta"];

interface ChooserProps {
  means: Means;
  pages: ProofPages;
  onProven: (recoveryMeta: RecoveryMeta) => void;
  /** An email proves nothing here, and leads on by a way of its own. */
  onEmail: () => void;
}

function PinRecoveryChooser({ means, pages, onProven, onEmail }: ChooserProps) {
  const { yarvoNumber: number, phraseHint } = means;
  const leave = useLeave();
  useBackHandler(() => {
    leave?.();
    return true;
  });
  const callback = ({ recoveryMeta }: Proof) => onProven(recoveryMeta);

  const proveByPassword = () =>
    emitModalData("ChangePinAlert", true, {
      userNumber: number,
      callBack(_, digest) {
        emitModalData("ChangePinAlert", false);
        if (digest) onProven({ type: "password", meta: digest, code: "" });
      },
    });

  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={leave} />
      <ScrollArea className={styles.page}>
        <QuestionPicture icon="ChangePIN" />
        <h1>{translateText("RECOVER_YOUR_YARVO_PIN")}</h1>
        <p className={styles.explanation}>
          {translateText("RESET_YOUR_PIN_FOR_YOUR_YARVO_NUMBER", maskedNumber(number))}
        </p>
        <Block className={recoveryStyles.options}>
          {means.isRecoveryQuestion && (
            <QuestionsRow onClick={() => void pages.askQuestions(number, callback)} />
          )}
          {means.isPassword && <PasswordRow onClick={proveByPassword} />}
          {means.isRecoveryPhrase && (
            <PhraseRow onClick={() => pages.askPhrase(number, phraseHint, callback)} />
          )}
          {means.isRecoveryEmail && (
            <EmailRow detail={translateText("CREATE_NEW_PASSWORD")} onClick={onEmail} />
          )}
        </Block>
      </ScrollArea>
    </Screen>
  );
}

/** Before anybody has signed in: the new PIN travels with the proof. */
export function ForgotPin({ params }: ScreenProps<"forgotPin">) {
  const leave = useLeave();

  function chooseNewPin(recoveryMeta: RecoveryMeta): void {
    emitModalData("ChangePin", true, {
      isforgotPinFromLogin: true,
      userNumber: params.yarvoNumber,
      recoveryMeta,
      isPassword: params.isPassword,
      callBack(newPin) {
        emitModalData("ChangePin", false);
        if (newPin) {
          inBackground("Lifting the lockout", forgetGuesses(params.yarvoNumber, "pin"));
          params.pinChangedCallback(newPin);
        }
        leave?.();
      },
    });
  }

  /** An email wins only a new password, and that proves the account as well as any other. */
  async function proveByNewPassword(password: string): Promise<void> {
    const meta = await passwordDigest(params.yarvoNumber, password);
    chooseNewPin({ type: "password", meta, code: "" });
  }
  const replacePassword = () =>
    onForgotPassword({ userNumber: params.yarvoNumber }, (password) => {
      params.passwordChangedCallback();
      if (password) inBackground("Going on with a new password", proveByNewPassword(password));
      // "Forgot PIN?" offers the password from now on, to whoever knows it.
      else leave?.();
    });

  return (
    <PinRecoveryChooser
      means={params}
      pages={onScreens}
      onProven={chooseNewPin}
      onEmail={replacePassword}
    />
  );
}

/** For the signed-in account, over the lock or the server's PIN check. */
export function ForgotPinModal({ callback, ...means }: PropsOfModal<"ForgotPinModal">) {
  function chooseNewPin(recoveryMeta: RecoveryMeta): void {
    emitModalData("ChangePin", true, {
      isNewPinSetup: true,
      recoveryMeta,
      callBack(newPin) {
        emitModalData("ChangePin", false);
        callback(newPin);
      },
    });
  }

  return (
    <PinRecoveryChooser
      means={means}
      pages={inModals}
      onProven={chooseNewPin}
      onEmail={() => inBackground("Recovering the PIN by email", recoverByEmail())}
    />
  );
}
