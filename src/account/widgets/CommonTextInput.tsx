/*
 * Renders a one-line input or a textarea with the same behaviour. Text flows to the owner through
 * `callback`, and the owner reaches back through the handle, whose methods work on the mounted
 * element.
 */
import {
  type ChangeEvent,
  type InputHTMLAttributes,
  type Ref,
  useImperativeHandle,
  useRef,
} from "react";
import { type TextKey, translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import styles from "./widgets.module.css";

/**
 * A `maxLength` of 0 falls back to this as well, because the choice is made with `||`.
 */
const DEFAULT_MAX_LENGTH = 20;

type Field = HTMLInputElement | HTMLTextAreaElement;

export interface TextInputHandle {
  _clear(): void;
  _focus(): void;
  _blur(): void;
}

interface CommonTextInputProps extends Omit<InputHTMLAttributes<Field>, "onChange"> {
  ref?: Ref<TextInputHandle>;
  placeHolder: TextKey;
  /** Called with the whole text after every change. */
  callback?: (text: string) => void;
  multiline?: boolean;
  editable?: boolean;
}

/** The plain field of the account's dialogs. An attribute that the owner gives wins over its own. */
export function CommonTextInput({
  ref,
  placeHolder,
  callback,
  multiline,
  editable = true,
  maxLength,
  className,
  ...attributes
}: CommonTextInputProps) {
  const field = useRef<Field>(null);
  useImperativeHandle(ref, () => ({
    // Writing to the element directly fires no change event, so `callback` stays silent and an
    // owner with a copy of the text must reset it himself.
    _clear() {
      if (field.current) field.current.value = "";
    },
    _focus: () => field.current?.focus(),
    _blur: () => field.current?.blur(),
  }));

  const Element = multiline ? "textarea" : "input";
  const name = translateText(placeHolder);
  return (
    <Element
      ref={(element: Field | null) => {
        // React passes null on unmounting, which is why the handle's methods check the field
        // first.
        field.current = element;
      }}
      aria-label={name}
      placeholder={name}
      maxLength={maxLength || DEFAULT_MAX_LENGTH}
      readOnly={!editable}
      autoComplete="off"
      autoCorrect="off"
      spellCheck={false}
      {...attributes}
      className={classNames(styles.plain, className)}
      onChange={(event: ChangeEvent<Field>) => callback?.(event.target.value)}
    />
  );
}
