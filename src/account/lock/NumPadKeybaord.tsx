import {
  type ComponentProps,
  type ReactNode,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from "react";
import { isLiftedOver, keepTouches, padKeyOf } from "@/core/earlyPad";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { isOutOfReach } from "@/ui/kit/layers/focus";
import styles from "./NumPad.module.css";

const UPPER_DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9];

interface KeyProps extends ComponentProps<"button"> {
  onPress: () => void;
}

function Key({ onPress, ...button }: KeyProps) {
  return (
    <button
      type="button"
      {...button}
      className={styles.key}
      onClick={onPress}
      // Two thumbs overlap when they are quick, and a browser makes no click of either touch then.
      onTouchEnd={(event) => {
        if (!event.cancelable) return;
        event.preventDefault();
        if (isLiftedOver(event.currentTarget, event.nativeEvent)) onPress();
      }}
    />
  );
}

/** Keys typed on a keyboard are the pad's only while it can be seen and no field has the focus. */
function isMeantFor(pad: HTMLElement | null, event: KeyboardEvent): boolean {
  if (event.target instanceof Element && event.target.matches("input, textarea")) return false;
  if (!pad || isOutOfReach(pad)) return false;
  return pad.getClientRects().length > 0 && getComputedStyle(pad).visibility === "visible";
}

interface NumPadProps {
  digitCallback: (digit: number) => void;
  backspaceCallback: () => void;
  disabled?: boolean;
  /** The content of the bottom-left cell, which stays usable while the pad is disabled. */
  extraItem?: ReactNode;
}

export function NumPadKeybaord({
  digitCallback,
  backspaceCallback,
  disabled,
  extraItem,
}: NumPadProps) {
  const pad = useRef<HTMLFieldSetElement>(null);
  const pressDigit = (digit: number) => !disabled && digitCallback(digit);
  const pressBackspace = () => !disabled && backspaceCallback();

  // No key lights up or takes the focus: that would show, or speak, what was typed.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const key = padKeyOf(event);
    if (key === undefined || !isMeantFor(pad.current, event)) return;
    event.preventDefault();
    if (key === "delete") pressBackspace();
    else if (!event.repeat) pressDigit(key);
  });
  // As the pad appears: a digit that is typed at once must count.
  useLayoutEffect(() => {
    if (pad.current) keepTouches(pad.current);
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    document.addEventListener("keydown", listener);
    return () => document.removeEventListener("keydown", listener);
  }, []);

  const digitKey = (digit: number) => (
    <Key
      key={digit}
      aria-disabled={disabled}
      data-testid={`numPadKeyboardComponent_Text_${digit || 10}`}
      onPress={() => pressDigit(digit)}
    >
      {digit}
    </Key>
  );

  return (
    <fieldset
      ref={pad}
      aria-label={translateText("PIN_NUMBER_PAD")}
      className={styles.pad}
      data-resting={disabled || undefined}
      data-testid="defaultPinInnerComponent_AnimatedView_1"
    >
      {UPPER_DIGITS.map(digitKey)}
      <div className={styles.extra}>{extraItem}</div>
      {digitKey(0)}
      <Key
        aria-label={translateText("PIN_DELETE_DIGIT")}
        aria-disabled={disabled}
        onPress={pressBackspace}
      >
        <Icon name="backspace" size={32} />
      </Key>
    </fieldset>
  );
}
