import { type ComponentProps, type KeyboardEvent, type ReactNode, useId } from "react";
import { isForInputMethod } from "@/device/shared/inputMethod";
import { classNames } from "../classNames";
import { marksFocusedButton } from "../gestures/marksFocus";
import { Icon } from "../icons/Icon";
import styles from "./fields.module.css";

interface TextFieldProps extends Omit<ComponentProps<"input">, "onChange"> {
  /** The field's name; also its placeholder unless one is given. */
  label: string;
  onChangeText?: (text: string) => void;
  onSubmitEditing?: () => void;
  /** Marks the field, and says under it what to do. */
  error?: string;
  /** Inside the box, before and after the text: an icon, a counter, a button. */
  leading?: ReactNode;
  trailing?: ReactNode;
}

export function isSubmitKey({ key, nativeEvent }: KeyboardEvent): boolean {
  return key === "Enter" && !isForInputMethod(nativeEvent);
}

export function FieldError({ id, children }: { id?: string; children: ReactNode }) {
  return (
    <p id={id} role="alert" className={styles.error}>
      <Icon name="alert" />
      {children}
    </p>
  );
}

export function TextField({
  label,
  onChangeText,
  onSubmitEditing,
  error,
  leading,
  trailing,
  className,
  ...input
}: TextFieldProps) {
  const errorId = useId();
  return (
    <div className={className}>
      <div
        {...marksFocusedButton}
        className={classNames(
          styles.field,
          error && styles.invalid,
          input.disabled && styles.resting,
        )}
      >
        {leading}
        <input
          aria-label={label}
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? errorId : undefined}
          placeholder={label}
          autoComplete="off"
          {...input}
          onChange={(event) => onChangeText?.(event.target.value)}
          onKeyDown={(event) => {
            input.onKeyDown?.(event);
            if (!onSubmitEditing || !isSubmitKey(event)) return;
            // Else the key would also press whatever has the focus once the submit is done.
            event.preventDefault();
            onSubmitEditing();
          }}
        />
        {trailing}
      </div>
      {error && <FieldError id={errorId}>{error}</FieldError>}
    </div>
  );
}
