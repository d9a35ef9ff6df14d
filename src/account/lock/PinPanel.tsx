import { type ReactNode, type Ref, useImperativeHandle, useRef, useState } from "react";
import { corvelService, type PinLength } from "@/core/corvel";
import type { PadKey } from "@/core/earlyPad";
import { globalState } from "@/core/globalState";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { getDontAskChoice } from "@/services/security/dontAsk";
import type { WrongAttemptInfo } from "@/services/security/lockouts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { classNames } from "@/ui/kit/classNames";
import { Logo } from "@/ui/kit/marks/Brand";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { DontAskSwitch } from "./DontAskSwitch";
import { NumPadKeybaord } from "./NumPadKeybaord";
import { PinBoxesComponent } from "./PinBoxesComponent";
import styles from "./PinPanel.module.css";
import { PinPanelBar, type PinPanelBarProps } from "./PinPanelBar";
import { PinWrongAttemptText } from "./PinWrongAttemptText";
import { useDigitsTypedOn } from "./useDigitsTypedOn";
import { usePinEntry } from "./usePinEntry";
import { useWhenLeft } from "./useWhenLeft";

export interface PinPanelHandle {
  _clearPin(): void;
  press(key: PadKey): void;
}

export interface PinPanelProps extends PinPanelBarProps {
  ref?: Ref<PinPanelHandle>;
  /** The account's own, unless given. */
  pinLength?: PinLength;
  /** Called with the last digit. The keys rest until its promise settles; the digits stay. */
  pinCallback: (pin: Typed, dontAsk: boolean) => unknown;
  /** The keys rest, and so many digits show meanwhile. */
  heldDigits?: number | undefined;
  wrongAttempt?: WrongAttemptInfo;
  /** Why the last entry can't be the PIN that is being chosen. */
  refusal?: string | undefined;
  hideDontAsk?: boolean;
  /** Stands in the place of that switch, so that the boxes are where the lock has them. */
  reason?: string;
  /**
   * Otherwise the forgot-PIN key is there for an account that has a password, and leads to a new
   * PIN.
   */
  hideForgotPin?: boolean;
  /** Shows the forgot-PIN key in any case, and is called by it. */
  forceForgotPinCallback?: () => void;
  /** Shows the switch between four and six digits. */
  showPinOptions?: boolean;
  handlePinLengthChange?: (length: PinLength) => void;
  hideLogo?: boolean;
  /** The title and what explains it. */
  children?: ReactNode;
}

/** Asks for the password, then for a new PIN. */
function changePinByPassword(onChanged: () => void): void {
  const callBack = () => {
    emitModalData("ChangePin", false);
    onChanged();
  };
  emitModalData("ChangePinAlert", true, {
    callBack(_, digest) {
      emitModalData("ChangePinAlert", false);
      const recoveryMeta = digest && ({ type: "password", meta: digest, code: "" } as const);
      if (recoveryMeta)
        emitModalData("ChangePin", true, { isFromStart: true, recoveryMeta, callBack });
    },
  });
}

/** Boxes and number pad under a header of the screen's choice. It never checks a PIN itself. */
export function PinPanel({ ref, pinLength = globalState.digitPin, ...props }: PinPanelProps) {
  const [chosen, setChosen] = useState({ given: pinLength, length: pinLength });
  if (chosen.given !== pinLength) setChosen({ given: pinLength, length: pinLength });
  const { length } = chosen;
  const otherLength = length === 4 ? 6 : 4;
  const [isPinReplaced, setPinReplaced] = useState(false);

  const [dontAsk, setDontAsk] = useState(getDontAskChoice);
  // Whoever finds the locked phone could otherwise have its owner's next PIN leave it open.
  useWhenLeft(() => setDontAsk(getDontAskChoice()));

  const entry = usePinEntry(length, (pin) => props.pinCallback(pin, dontAsk));
  useImperativeHandle(ref, () => ({
    _clearPin: entry.clear,
    press: (key) => (key === "delete" ? entry.removeLast() : entry.add(key)),
  }));
  const isBusy = props.heldDigits !== undefined || entry.isChecking;

  const { wrongAttempt, refusal } = props;
  const isWrongPin = wrongAttempt !== undefined && !wrongAttempt.isOnRecord;
  const panel = useRef<HTMLDivElement>(null);
  useDigitsTypedOn(panel, (isWrongPin || refusal !== undefined) && !isBusy);

  function switchLength(): void {
    setChosen({ given: pinLength, length: otherLength });
    props.handlePinLengthChange?.(otherLength);
  }

  function adoptNewPin(): void {
    entry.clear();
    setPinReplaced(true);
    setChosen({ given: pinLength, length: globalState.digitPin });
  }

  const hasPassword = !props.hideForgotPin && corvelService.get().isPsdChange;
  const onForgot =
    props.forceForgotPinCallback ?? (hasPassword ? () => changePinByPassword(adoptNewPin) : null);

  return (
    <div
      ref={panel}
      className={classNames(styles.panel, !props.hideLogo && styles.sealed)}
      data-testid="defaultPinInnerComponent_SafeAreaView_1"
    >
      <PinPanelBar
        signOut={props.signOut}
        ScreenName={props.ScreenName}
        switchBacktoPreviousAccount={props.switchBacktoPreviousAccount && !isPinReplaced}
      />
      {!props.hideLogo && <Logo size={54} className={styles.logo} />}
      <div className={styles.middle} data-testid="defaultPinInnerComponent_View_2">
        <div className={styles.header} data-testid="defaultPinInnerComponent_View_3">
          {props.children}
        </div>
        <PinBoxesComponent filled={props.heldDigits ?? entry.filled} length={length} />
        <div className={styles.status}>
          <PinWrongAttemptText
            attempt={wrongAttempt}
            isWrongPin={isWrongPin}
            refusal={refusal}
            isOver={isBusy || entry.filled > 0}
          />
          {isBusy && (
            <span className={styles.waiting}>
              <ActivityIndicator size={20} />
            </span>
          )}
        </div>
        {props.showPinOptions && (
          <AppButton compact variant="soft" disabled={isBusy} onClick={switchLength}>
            {translateText("SWITCH_PIN_LENGTH", otherLength)}
          </AppButton>
        )}
      </div>
      {!props.hideDontAsk && <DontAskSwitch isOn={dontAsk} onChange={setDontAsk} />}
      {props.reason && <p className={classNames(styles.dontAsk, styles.reason)}>{props.reason}</p>}
      <NumPadKeybaord
        digitCallback={entry.add}
        backspaceCallback={entry.removeLast}
        disabled={isBusy}
        extraItem={
          onForgot && (
            <TextButton data-testid="defaultPinInnerComponent_Text_5" onClick={onForgot}>
              {translateText("FORGOT_PIN")}
            </TextButton>
          )
        }
      />
    </div>
  );
}
